/*
 * Offers one clock in two ways: a scrolling row of suggested times and a stepper below it. It
 * keeps no state of its own: a tapped chip and a pressed step button both report through
 * `onChange`, and the strip shows the new time once the parent passes it back as `value`.
 */
import { StyleSheet, Text, View } from "react-native";
import { t } from "../foundation/i18n";
import { ChoiceKeys, choiceFocus } from "../platform/ChoiceKeys";
import { FittingText } from "../platform/FittingText";
import { choiceProps } from "./choice";
import { instant, stepClock, timeOf } from "./dates";
import { EdgeScroll } from "./EdgeScroll";
import type { IconName } from "./Icon";
import { IconButton } from "./IconButton";
import { PressableScale } from "./PressableScale";
import { Fonts, Radius, Spacing, useTheme } from "./theme";
import { useChipInView } from "./useChipInView";

interface TimeStripProps {
  /** A clock as in "09:30". */
  value: string;
  /**
   * Called with a chip's time even when that chip is already the selected one, and with the
   * stepped clock from the buttons.
   */
  onChange: (clock: string) => void;
  /** What to suggest, in this order. */
  times: readonly string[];
  /** Under the time, such as how far off it is. */
  hint?: string | null;
  /**
   * Only changes the colour of `hint`, so it shows nothing without one.
   */
  warn?: boolean;
}

export function TimeStrip({ value, onChange, times, hint, warn = false }: TimeStripProps) {
  const theme = useTheme();
  // Plain string comparison works because zero-padded clocks sort as times do. With 09:00, 09:30
  // and 10:00 in `times`, a value of 09:40 finds 09:30; 08:00 lies before them all and falls back
  // to the first. This relies on `times` ascending, as `findLast` goes by position in the list.
  const lastBefore = times.findLast((time) => time <= value) ?? times[0];
  const { scrollProps, chipProps } = useChipInView(lastBefore);
  return (
    <View style={styles.column}>
      <ChoiceKeys>
        <EdgeScroll {...scrollProps} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.chips}>
          {times.map((time) => {
            // Exact match only: at 09:40 no chip is coloured, though `lastBefore` still marks the
            // nearest earlier one for scrolling and focus.
            const isSelected = time === value;
            return (
              <PressableScale
                key={time}
                {...choiceProps(isSelected)}
                {...choiceFocus(time === lastBefore)}
                {...chipProps(time)}
                haptic="selection"
                onPress={() => onChange(time)}
                style={[styles.chip, { backgroundColor: isSelected ? theme.accent : theme.surface }]}
              >
                <Text style={[styles.chipText, { color: isSelected ? theme.onAccent : theme.text }]}>
                  {clockText(time)}
                </Text>
              </PressableScale>
            );
          })}
        </EdgeScroll>
      </ChoiceKeys>
      <View style={[styles.stepper, { backgroundColor: theme.surface, borderColor: theme.border }]}>
        <StepButton
          icon="remove"
          label={t("15 minutes earlier")}
          clock={stepClock(value, -1)}
          onPress={onChange}
        />
        <View accessibilityLiveRegion="polite" style={styles.middle}>
          <Text style={[styles.time, { color: theme.text }]}>{clockText(value)}</Text>
          {hint ? (
            <FittingText style={[styles.hint, { color: warn ? theme.danger : theme.textSecondary }]}>
              {hint}
            </FittingText>
          ) : null}
        </View>
        <StepButton icon="add" label={t("15 minutes later")} clock={stepClock(value, 1)} onPress={onChange} />
      </View>
    </View>
  );
}

interface StepButtonProps {
  icon: IconName;
  label: string;
  /** Null at the end of the day. */
  clock: string | null;
  onPress: (clock: string) => void;
}

/**
 * The parent has already worked out the target clock, so a press merely hands it on. Null disables
 * the button, and the check in `onPress` also narrows the type.
 */
function StepButton({ icon, label, clock, onPress }: StepButtonProps) {
  return (
    <IconButton
      icon={icon}
      variant="plain"
      size={40}
      haptic="selection"
      accessibilityLabel={label}
      disabled={clock === null}
      onPress={() => clock && onPress(clock)}
    />
  );
}

/** In 12 or 24 hours, as people here write it. */
function clockText(clock: string) {
  // `timeOf` takes an instant, so the clock is put on a fixed day; the text then does not depend
  // on today's date.
  return timeOf(instant("2000-01-01", clock));
}

/**
 * Tabular digits are equally wide, which keeps the time from shifting sideways as it is stepped.
 */
const styles = StyleSheet.create({
  column: { gap: Spacing.two },
  chips: { gap: Spacing.two },
  chip: {
    alignItems: "center",
    borderRadius: Radius.pill,
    justifyContent: "center",
    minHeight: 44,
    paddingHorizontal: Spacing.three,
  },
  chipText: { fontFamily: Fonts.medium, fontSize: 15, fontVariant: ["tabular-nums"] },
  stepper: {
    alignItems: "center",
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: Spacing.two,
    minHeight: 64,
    padding: Spacing.two,
  },
  middle: { alignItems: "center", flex: 1 },
  time: { fontFamily: Fonts.semibold, fontSize: 22, fontVariant: ["tabular-nums"], lineHeight: 28 },
  hint: { fontFamily: Fonts.regular, fontSize: 13, lineHeight: 18 },
});
