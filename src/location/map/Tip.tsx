/*
 * Draws a small downward triangle in the given colour.
 */
import { StyleSheet, View } from "react-native";
import type { Color } from "../../ui/colors";

/** Points at the place under a marker. */
export function Tip({ color }: { color: Color }) {
  return <View style={[styles.tip, { borderTopColor: color }]} />;
}

/**
 * Without width or height, the transparent sides cut the top border to a point.
 */
const styles = StyleSheet.create({
  tip: {
    borderLeftColor: "transparent",
    borderLeftWidth: 5,
    borderRightColor: "transparent",
    borderRightWidth: 5,
    borderTopWidth: 6,
    height: 0,
    width: 0,
  },
});
