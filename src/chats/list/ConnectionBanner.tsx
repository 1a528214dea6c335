import { StyleSheet } from "react-native";
import Animated, { FadeInDown, FadeOutUp } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { useConnectionStore } from "../../sync/connectionStore";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";

/** Tells why nothing new comes. */
export function ConnectionBanner() {
  const theme = useTheme();
  const state = useConnectionStore((connection) => connection.state);
  if (state === "synced") return null;
  return (
    <Animated.View
      entering={FadeInDown.duration(220)}
      exiting={FadeOutUp.duration(180)}
      style={[styles.banner, { backgroundColor: theme.surface }]}
    >
      <ThemedText type="caption" secondary accessibilityLiveRegion="polite" style={styles.text}>
        {state === "offline" ? t("Offline · messages will send when you are back online") : t("Connecting…")}
      </ThemedText>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  banner: { paddingHorizontal: Spacing.three, paddingVertical: 6 },
  text: { textAlign: "center" },
});
