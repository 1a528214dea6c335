/*
 * Lays out strings as pressable chips in a sideways scrolling row and marks the chosen one. The
 * caller provides the content, the spoken label and, if wanted, the look; which chip is chosen,
 * blocked or the focus stop is worked out here. The props from useChipInView belong together: one
 * set goes to the scroller, the other to each chip.
 */
import type { ReactNode } from "react";
import { type StyleProp, StyleSheet, type ViewStyle } from "react-native";
import { ChoiceKeys, choiceFocus } from "../platform/ChoiceKeys";
import { choiceProps } from "./choice";
import type { Theme } from "./colors";
import { EdgeScroll } from "./EdgeScroll";
import { PressableScale } from "./PressableScale";
import { Radius, Spacing, useTheme } from "./theme";
import { useChipInView } from "./useChipInView";

interface ChoiceStripProps {
  /**
   * Each one is also the React key of its chip, so none may come twice.
   */
  values: readonly string[];
  /** The chosen one; it may be none of them. */
  value: string | null;
  /**
   * Called for the chosen chip too, which stays pressable even with isFixed.
   */
  onChange: (value: string) => void;
  /** For screen readers. */
  labelOf: (value: string) => string;
  draw: (value: string, isChosen: boolean) => ReactNode;
  lookOf?: (isChosen: boolean, theme: Theme) => StyleProp<ViewStyle>;
  /** The others only show what there would have been. */
  isFixed?: boolean;
}

/** One of several, in a row that scrolls sideways. */
export function ChoiceStrip({
  values,
  value,
  onChange,
  labelOf,
  draw,
  lookOf = chipLook,
  isFixed = false,
}: ChoiceStripProps) {
  const theme = useTheme();
  const { scrollProps, chipProps } = useChipInView(value ?? undefined);
  // The focus stop is the chosen chip, or the first when value is null or not in the row: for a,
  // b, c and a value of x it is a.
  const stop = value !== null && values.includes(value) ? value : values[0];
  return (
    <ChoiceKeys>
      <EdgeScroll {...scrollProps} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.strip}>
        {values.map((one) => {
          const isChosen = one === value;
          const isOff = isFixed && !isChosen;
          // The accessibilityState stands after the spread props so that it wins over a state
          // among them and carries both selected and disabled.
          return (
            <PressableScale
              key={one}
              {...choiceProps(isChosen)}
              {...choiceFocus(one === stop)}
              {...chipProps(one)}
              accessibilityState={{ selected: isChosen, disabled: isOff }}
              accessibilityLabel={labelOf(one)}
              disabled={isOff}
              haptic="selection"
              onPress={() => onChange(one)}
              style={[lookOf(isChosen, theme), isOff && styles.off]}
            >
              {draw(one, isChosen)}
            </PressableScale>
          );
        })}
      </EdgeScroll>
    </ChoiceKeys>
  );
}

/**
 * Only colours differ between the two looks; the border keeps its width, so choosing a chip does
 * not resize it.
 */
export function chipLook(isChosen: boolean, theme: Theme): StyleProp<ViewStyle> {
  const colors = isChosen
    ? { backgroundColor: theme.accentSoft, borderColor: theme.accent }
    : { backgroundColor: theme.surface, borderColor: theme.border };
  return [styles.chip, colors];
}

const styles = StyleSheet.create({
  strip: { gap: Spacing.two },
  chip: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: 1,
    flexDirection: "row",
    gap: Spacing.two,
    justifyContent: "center",
    minHeight: 44,
    minWidth: 44,
    outlineOffset: -2, // the strip would cut it
    paddingHorizontal: 12,
  },
  off: { opacity: 0.4 },
});
