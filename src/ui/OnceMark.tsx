import { StyleSheet, Text, View } from "react-native";
import type { Color } from "./colors";
import { Fonts } from "./theme";

interface OnceMarkProps {
  size?: number;
  color: Color;
  fill?: Color;
  /** Not, or no longer, to be opened once. */
  dashed?: boolean;
}

/** A "1" in a circle: what opens one time. The control around it has the words. */
export function OnceMark({ size = 18, color, fill, dashed = false }: OnceMarkProps) {
  return (
    <View
      aria-hidden
      style={[
        styles.circle,
        {
          backgroundColor: fill,
          borderColor: fill ?? color,
          borderRadius: size / 2,
          borderStyle: dashed ? "dashed" : "solid",
          borderWidth: Math.max(1.5, size / 14),
          height: size,
          width: size,
        },
      ]}
    >
      <Text
        allowFontScaling={false}
        style={[styles.digit, { color, fontSize: Math.round(size * 0.56), lineHeight: size * 0.7 }]}
      >
        1
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  circle: { alignItems: "center", justifyContent: "center" },
  digit: { fontFamily: Fonts.bold, includeFontPadding: false, textAlign: "center" },
});
