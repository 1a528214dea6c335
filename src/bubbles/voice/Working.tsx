/*
 * Draws a small spinner beside a label, in one color, for work that is under way. The line is a
 * polite live region, and the spinner is hidden from screen readers so that they have just the
 * words to read.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { Color } from "../../ui/colors";
import { Spinner } from "../../ui/Spinner";
import { Fonts } from "../../ui/theme";

interface WorkingProps {
  label: string;
  color: Color;
  /**
   * Sits inside the same Text as the label, so it flows on and wraps with the words.
   */
  end?: ReactNode;
}

/** The phone is at work on something that will stand here. */
export function Working({ label, color, end }: WorkingProps) {
  return (
    <View accessibilityLiveRegion="polite" style={styles.line}>
      <Spinner size={12} color={color} accessibilityLabel={undefined} aria-hidden />
      <Text style={[styles.label, { color }]}>
        {label}
        {end}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { alignItems: "center", flexDirection: "row", gap: 6, marginTop: 4 },
  label: { flexShrink: 1, fontFamily: Fonts.medium, fontSize: 12, lineHeight: 17 },
});
