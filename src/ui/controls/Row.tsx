import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import type { Color } from "../colors";
import { Icon, type IconName } from "../Icon";
import { PressableScale } from "../PressableScale";
import { ThemedText } from "../Text";
import { Radius, Spacing, useTheme } from "../theme";

interface RowProps {
  icon: IconName;
  /** Of the tile behind the icon. */
  tint: Color;
  label: string;
  description?: string;
  descriptionColor?: Color;
  /** A longer one is cut; without it, it wraps. */
  descriptionLines?: number;
  /** In place of the arrow. */
  right?: ReactNode;
  /** What screen readers say in place of the texts. */
  spoken?: string;
  disabled?: boolean;
  onPress?: () => void;
}

const TILE = 32;
/** Where the words of a row begin, from the edge of its card; dividers begin there too. */
export const ROW_TEXT_START = Spacing.three + TILE + Spacing.three;

export function Row({
  icon,
  tint,
  label,
  description,
  descriptionColor,
  descriptionLines,
  right,
  spoken,
  disabled,
  onPress,
}: RowProps) {
  const theme = useTheme();
  const content = (
    <>
      <View style={[styles.tile, { backgroundColor: tint }]}>
        <Icon name={icon} size={18} color="#FFFFFF" />
      </View>
      <View style={[styles.words, right ? styles.leastWords : null]}>
        <ThemedText>{label}</ThemedText>
        {description ? (
          <ThemedText
            type="small"
            secondary
            numberOfLines={descriptionLines}
            style={descriptionColor && { color: descriptionColor }}
          >
            {description}
          </ThemedText>
        ) : null}
      </View>
      {right ?? (onPress && <Icon name="chevron-forward" size={18} color={theme.textTertiary} />)}
    </>
  );
  const row = [styles.row, right ? styles.wrapping : null];
  if (!onPress) return <View style={row}>{content}</View>;
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={spoken}
      scaleTo={0.99}
      dimTo={0.9}
      disabled={disabled}
      onPress={onPress}
      style={[row, styles.pressable]}
    >
      {content}
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.three, padding: Spacing.three },
  // A button in large letters goes below the words, which would have room for a letter or two.
  wrapping: { flexWrap: "wrap", justifyContent: "flex-end" },
  pressable: { outlineOffset: -2 },
  tile: {
    alignItems: "center",
    borderRadius: Radius.sm,
    height: TILE,
    justifyContent: "center",
    width: TILE,
  },
  words: { flex: 1, gap: Spacing.half },
  leastWords: { flexBasis: 90 },
});
