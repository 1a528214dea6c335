import { ScrollView, StyleSheet, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { OPENS_CAMERA } from "../../platform/hasCamera";
import { ILLUSTRATIONS } from "../../ui/art";
import { Button } from "../../ui/Button";
import { FloatingIllustration } from "../../ui/EmptyState";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import type { MomentComposer } from "./useComposer";

/** What it shall be. */
export function PickStage({ composer: { pick, setStage } }: { composer: MomentComposer }) {
  return (
    // Large letters need more room than a phone has that lies on its side.
    <ScrollView contentContainerStyle={styles.page}>
      <Animated.View entering={FadeInDown.duration(300)} style={styles.column}>
        <FloatingIllustration source={ILLUSTRATIONS.moments} size={170} />
        <ThemedText type="title" accessibilityRole="header" style={styles.title}>
          {t("Share a Moment")}
        </ThemedText>
        <ThemedText style={styles.text}>{t("A photo or a few words, gone after 24 hours.")}</ThemedText>
        <View style={styles.buttons}>
          {OPENS_CAMERA && (
            <Button
              title={t("Camera")}
              icon="camera"
              onPress={() => void pick("camera")}
              style={styles.button}
            />
          )}
          <Button
            title={t("Library")}
            icon="images"
            variant="secondary"
            onPress={() => void pick("library")}
            style={styles.button}
          />
        </View>
        <Button
          title={t("Write something")}
          icon="text"
          variant="ghost"
          labelColor={WHITE}
          onPress={() => setStage("text")}
          style={styles.wide}
        />
      </Animated.View>
    </ScrollView>
  );
}

const WHITE = "#FFFFFF";

const styles = StyleSheet.create({
  page: { flexGrow: 1, justifyContent: "center", paddingVertical: 72 },
  column: {
    alignItems: "center",
    alignSelf: "center",
    gap: Spacing.two,
    maxWidth: 420,
    paddingHorizontal: Spacing.four,
    width: "100%",
  },
  title: { color: WHITE, marginTop: Spacing.two, textAlign: "center" },
  text: { color: "rgba(255,255,255,0.78)", textAlign: "center" },
  buttons: { flexDirection: "row", gap: Spacing.two, marginTop: Spacing.four, width: "100%" },
  button: { flex: 1, paddingHorizontal: Spacing.two },
  wide: { width: "100%" },
});
