/*
 * Shows a sideways row of day pills, beginning at a given day, of which one can be chosen. Days
 * travel as ISO strings and are compared as text; the caller holds the chosen one. All pills are
 * equally wide, so every scroll position is calculated from STEP rather than measured. When value
 * or from changes, an effect brings the chosen day to its resting place.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { FlatList, StyleSheet } from "react-native";
import { t } from "../foundation/i18n";
import { addDays, daysBetween, isoDay, localDate } from "../foundation/rules/days";
import { ChoiceKeys, choiceFocus } from "../platform/ChoiceKeys";
import { FittingText } from "../platform/FittingText";
import { choiceProps } from "./choice";
import { datePiece } from "./datePieces";
import { EdgeScroll } from "./EdgeScroll";
import { PressableScale } from "./PressableScale";
import { Fonts, Radius, useTheme } from "./theme";

interface DayStripProps {
  /** A day as in "2027-03-28"; empty for none. */
  value: string;
  onChange: (day: string) => void;
  /** The first day shown. */
  from: string;
  days?: number;
}

/**
 * The pill's style uses this width and the gap as its right margin, and getItemLayout promises the
 * list their sum, 64, for each day. Change the sizes here, not in the style, or the list would
 * scroll to the wrong places.
 */
const PILL_WIDTH = 58;
const GAP = 6;
const STEP = PILL_WIDTH + GAP;
/** How far from the edge the chosen day comes to rest, so that the days before it show too. */
const LEAD = 116;

export function DayStrip({ value, onChange, from, days = 120 }: DayStripProps) {
  // Read once on mounting and kept for as long as the strip is mounted.
  const [today] = useState(() => isoDay());
  // Kept between renders so that the list gets the same array until the range changes.
  const shownDays = useMemo(
    () => Array.from({ length: days }, (_, index) => addDays(from, index)),
    [from, days],
  );
  const list = useRef<FlatList<string>>(null);

  useEffect(() => {
    if (!value) return;
    const offset = restingOffset(from, value);
    // Waits until the current work is done before it scrolls. A newer value or unmounting cancels
    // the jump, so an outdated one cannot come after it.
    const jump = setTimeout(() => list.current?.scrollToOffset({ offset, animated: false }));
    return () => clearTimeout(jump);
  }, [value, from]);

  // With no day chosen the first one takes the Tab stop, so the keyboard can still get into the
  // strip.
  const stop = value || from;
  return (
    <ChoiceKeys>
      <FlatList
        ref={list}
        horizontal
        data={shownDays}
        keyExtractor={(day) => day}
        keyboardShouldPersistTaps="handled"
        // Up to 500 days: only those near the visible ones exist.
        windowSize={5}
        initialNumToRender={12}
        initialScrollIndex={value ? Math.floor(restingOffset(from, value) / STEP) : 0}
        getItemLayout={(_, index) => ({ length: STEP, offset: STEP * index, index })}
        renderScrollComponent={(scroll) => <EdgeScroll {...scroll} />}
        renderItem={({ item: day }) => (
          <DayPill
            day={day}
            isToday={day === today}
            isSelected={day === value}
            showsMonth={day === from || day === value || day.endsWith("-01")}
            isStop={day === stop}
            onPress={() => onChange(day)}
          />
        )}
      />
    </ChoiceKeys>
  );
}

function restingOffset(from: string, value: string) {
  // A day ten places after the first gives 640 - 116 = 524. The list starts at whole pills, here
  // index 8 at 512, and the effect then sets the exact 524. One day after the first would give
  // -52, so the offset is held at 0.
  return Math.max(0, STEP * daysBetween(from, value) - LEAD);
}

interface DayPillProps {
  day: string;
  isToday: boolean;
  isSelected: boolean;
  /**
   * True for the first day shown, the chosen day and the first of a month.
   */
  showsMonth: boolean;
  /** Where the Tab key stops. */
  isStop: boolean;
  onPress: () => void;
}

function DayPill({ day, isToday, isSelected, showsMonth, isStop, onPress }: DayPillProps) {
  const theme = useTheme();
  const date = localDate(day);
  // On the accent fill all three lines share one ink; otherwise each keeps the colour passed in.
  const colorOf = (color: string) => ({ color: isSelected ? theme.onAccent : color });
  return (
    <PressableScale
      {...choiceProps(isSelected)}
      {...choiceFocus(isStop)}
      accessibilityLabel={datePiece("dayInWords", date)}
      haptic="selection"
      onPress={onPress}
      style={[
        styles.pill,
        isSelected
          ? { backgroundColor: theme.accent, borderColor: theme.accent }
          : { backgroundColor: theme.surface, borderColor: theme.border },
      ]}
    >
      {/* Large system texts shrink to the width, on which the places of all pills rest. */}
      <FittingText style={[styles.small, colorOf(theme.textSecondary)]}>
        {isToday ? t("Today") : datePiece("shortWeekday", date)}
      </FittingText>
      <FittingText style={[styles.number, colorOf(theme.text)]}>{date.getDate()}</FittingText>
      {/* An empty line where there is no month: all pills are equally tall. */}
      <FittingText style={[styles.small, colorOf(theme.textTertiary)]}>
        {showsMonth ? datePiece("shortMonth", date) : " "}
      </FittingText>
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  pill: {
    alignItems: "center",
    borderRadius: Radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    marginRight: GAP,
    paddingHorizontal: 4,
    paddingVertical: 8,
    width: PILL_WIDTH,
  },
  small: { fontFamily: Fonts.medium, fontSize: 12, lineHeight: 16 },
  number: { fontFamily: Fonts.semibold, fontSize: 20, lineHeight: 26 },
});
