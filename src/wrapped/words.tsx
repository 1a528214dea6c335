import { StyleSheet, Text, type TextProps } from "react-native";
import { FittingText } from "../platform/FittingText";
import { Fonts } from "../ui/theme";

export const WHITE = "#FFFFFF";
/** For what matters less, and for lines. */
export const SOFT_WHITE = "rgba(255,255,255,0.82)";

/** A small heading above the title. */
export function Kicker(text: TextProps) {
  return <Text {...text} style={[styles.kicker, text.style]} />;
}

export function Title(text: TextProps) {
  return (
    <Text
      accessibilityRole="header"
      textBreakStrategy="balanced"
      maxFontSizeMultiplier={LARGEST}
      {...text}
      style={[styles.title, BALANCED, text.style]}
    />
  );
}

/** A huge number or word, on one line. */
export function Figure({ text }: { text: string }) {
  return <FittingText style={figureStyle}>{text}</FittingText>;
}

export function GiantEmoji({ emoji }: { emoji: string }) {
  return (
    <Text allowFontScaling={false} style={styles.emoji}>
      {emoji}
    </Text>
  );
}

export function Body(text: TextProps) {
  return <Text textBreakStrategy="balanced" {...text} style={[styles.body, BALANCED, text.style]} />;
}

/** Of titles: larger still, their words would not fit on a line. */
const LARGEST = 1.25;

/** No single word on the last line. In browsers; Android has `textBreakStrategy`. */
const BALANCED = { textWrap: "balance" } as object;

const SHADOW = {
  textShadowColor: "rgba(0,0,0,0.28)",
  textShadowOffset: { width: 0, height: 2 },
  textShadowRadius: 14,
};

const styles = StyleSheet.create({
  kicker: {
    color: WHITE,
    fontFamily: Fonts.bold,
    fontSize: 14,
    letterSpacing: 2.8,
    lineHeight: 20,
    textAlign: "center",
    textTransform: "uppercase",
  },
  title: {
    ...SHADOW,
    color: WHITE,
    fontFamily: Fonts.display,
    fontSize: 30,
    letterSpacing: -1,
    lineHeight: 38,
    textAlign: "center",
  },
  figure: {
    ...SHADOW,
    color: WHITE,
    fontFamily: Fonts.display,
    fontSize: 64,
    letterSpacing: -3,
    lineHeight: 80,
    textAlign: "center",
  },
  emoji: { fontFamily: Fonts.emoji, fontSize: 110, lineHeight: 136, textAlign: "center" },
  body: {
    ...SHADOW,
    color: WHITE,
    fontFamily: Fonts.medium,
    fontSize: 17,
    lineHeight: 24,
    textAlign: "center",
  },
});

export const figureStyle = styles.figure;
