/*
 * Draws a track of equally wide tabs and marks the one whose id equals the value it is given. It
 * keeps no choice of its own: a press hands the tab's id to onChange, even for the tab already
 * chosen, and the mark moves only when the parent passes a new value.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from "react-native";
import { FittingText } from "../../platform/FittingText";
import { PressableScale } from "../PressableScale";
import { Fonts, Radius, Spacing, useTheme } from "../theme";

interface Segment<Id extends string> {
  id: Id;
  label: string;
  /** Follows the label; 0 is not shown. */
  count?: number;
}

interface SegmentedProps<Id extends string> {
  /**
   * Ids are also the React keys, so no two options may share one.
   */
  options: readonly Segment<Id>[];
  value: Id;
  onChange: (id: Id) => void;
  style?: StyleProp<ViewStyle>;
}

/**
 * The padding of the track, the gap between tabs and the extra touch area above and below each
 * tab. A tab 36 high thus asks for touches over 4 + 36 + 4 = 44, padding included.
 */
const INSET = 4;

/** A few views or values side by side, one of them chosen. */
export function Segmented<Id extends string>({ options, value, onChange, style }: SegmentedProps<Id>) {
  const theme = useTheme();
  return (
    <View accessibilityRole="tablist" style={[styles.track, { backgroundColor: theme.surface }, style]}>
      {options.map(({ id, label, count }) => {
        const isSelected = id === value;
        return (
          <PressableScale
            key={id}
            accessibilityRole="tab"
            aria-selected={isSelected}
            haptic="selection"
            hitSlop={{ top: INSET, bottom: INSET }}
            onPress={() => onChange(id)}
            style={[styles.tab, isSelected && { backgroundColor: theme.background }]}
          >
            <FittingText
              minimumFontScale={0.75}
              style={[styles.label, { color: isSelected ? theme.text : theme.textSecondary }]}
            >
              {count ? `${label} ${count}` : label}
            </FittingText>
          </PressableScale>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  track: {
    borderRadius: Radius.lg,
    flexDirection: "row",
    gap: INSET,
    margin: Spacing.three,
    padding: INSET,
  },
  tab: {
    alignItems: "center",
    borderRadius: Radius.md,
    flex: 1,
    justifyContent: "center",
    minHeight: 36,
    paddingHorizontal: Spacing.half,
  },
  label: { fontFamily: Fonts.semibold, fontSize: 14 },
});
