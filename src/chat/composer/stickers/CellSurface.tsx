import { Pressable, StyleSheet } from "react-native";
import { Radius, useTheme } from "../../../ui/theme";
import { CELL_GAP, type CellSurfaceProps } from "./cellLook";

/** What a sticker in the tray stands on. Many at a time, so it does without the usual surface. */
export function CellSurface({ size, label, hint, holdLabel, onPress, onHold, children }: CellSurfaceProps) {
  const theme = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={hint}
      accessibilityActions={[{ name: "longpress", label: holdLabel }]}
      onAccessibilityAction={onHold}
      onPress={onPress}
      onLongPress={onHold}
      style={({ pressed }) => [
        styles.cell,
        { height: size, width: size },
        pressed && { backgroundColor: theme.surfaceRaised, transform: GROWN },
      ]}
    >
      {children}
    </Pressable>
  );
}

const GROWN = [{ scale: 1.08 }];

const styles = StyleSheet.create({ cell: { borderRadius: Radius.md, padding: CELL_GAP } });
