/*
 * Lays out a tinted square, a column of words and an optional piece at the end, all as one
 * pressable. What a press does and how it is announced come from the caller and are passed on.
 */
import type { ReactNode } from "react";
import { Pressable, type PressableProps, StyleSheet, View } from "react-native";
import { ROW_FOCUS } from "../../platform/RowKeys";
import type { Color } from "../../ui/colors";
import { WIDE_ROW } from "../../ui/listRows";
import { useTheme } from "../../ui/theme";

/**
 * `style` and `children` are left out because the row sets the first and places the second itself.
 */
interface SharedRowProps extends Omit<PressableProps, "style" | "children"> {
  tint: Color;
  /** In the square before the words. */
  sign: ReactNode;
  children: ReactNode;
  end?: ReactNode;
}

/** A file or a link in its list. */
export function SharedRow({ tint, sign, children, end, ...pressable }: SharedRowProps) {
  const theme = useTheme();
  return (
    <Pressable
      {...ROW_FOCUS}
      {...pressable}
      style={({ pressed }) => [styles.row, pressed && { backgroundColor: theme.backgroundElement }]}
    >
      <View style={[styles.square, { backgroundColor: tint }]}>{sign}</View>
      <View style={styles.words}>{children}</View>
      {end}
    </Pressable>
  );
}

/**
 * `minWidth: 0` lets the words shrink below the length of their text, so a long name is cut short
 * and does not push `end` out of the row.
 */
const styles = StyleSheet.create({
  row: { ...WIDE_ROW, paddingVertical: 10 },
  square: { alignItems: "center", borderRadius: 12, height: 44, justifyContent: "center", width: 44 },
  words: { flex: 1, minWidth: 0 },
});
