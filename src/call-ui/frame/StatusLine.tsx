import { StyleSheet } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { Fonts } from "../../ui/theme";

/** For white letters that may lie on a picture. */
export const ON_PICTURE = {
  textShadowColor: "rgba(0,0,0,0.35)",
  textShadowOffset: { width: 0, height: 1 },
  textShadowRadius: 8,
} as const;

/** How the call stands. A new text fades in; the running clock just runs. */
export function StatusLine({ text }: { text: string }) {
  const isClock = /^\d/.test(text);
  return (
    <Animated.Text
      key={isClock ? "clock" : text}
      entering={FadeIn.duration(180)}
      style={[styles.text, ON_PICTURE, text === t("Call ended") && styles.over]}
    >
      {text}
    </Animated.Text>
  );
}

const styles = StyleSheet.create({
  text: {
    color: "rgba(255,255,255,0.82)",
    flexShrink: 1,
    fontFamily: Fonts.medium,
    fontSize: 15,
    fontVariant: ["tabular-nums"],
    lineHeight: 20,
    textAlign: "center",
  },
  over: { color: "rgba(255,255,255,0.7)" },
});
