/*
 * Shows a line of text above the chats while the connection is in a state other than "synced",
 * once that has lasted `PATIENCE_MS`. The connection store drives it: the effect starts one timer
 * per stretch of being behind, and the timer's flag together with the current state decides
 * whether anything is drawn.
 */
import { useEffect, useState } from "react";
import { StyleSheet } from "react-native";
import Animated, { FadeInDown, FadeOutUp } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { useConnectionStore } from "../../sync/connectionStore";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";

/** Connecting mostly takes less. A banner for each time would push the chats down and up again. */
const PATIENCE_MS = 1000;

/** Tells why nothing new comes. */
export function ConnectionBanner() {
  const theme = useTheme();
  const state = useConnectionStore((connection) => connection.state);
  const isBehind = state !== "synced";
  const [isLate, setLate] = useState(false);
  // Depends on `isBehind`, not on `state`: going from "offline" to connecting changes the text but
  // neither restarts the wait nor hides the banner.
  useEffect(() => {
    if (!isBehind) return;
    const timer = setTimeout(() => setLate(true), PATIENCE_MS);
    // Clearing the flag makes the next interruption wait its full second again, instead of showing
    // at once.
    return () => {
      clearTimeout(timer);
      setLate(false);
    };
  }, [isBehind]);

  // `isLate` is still true in the first drawing after syncing, because the cleanup runs later, so
  // `isBehind` has to be asked as well.
  if (!isBehind || !isLate) return null;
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
