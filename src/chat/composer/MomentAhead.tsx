/*
 * Turns a chosen day and clock time into one instant, and tells whether that still lies ahead. The
 * caller holds both values: the strips report a change as a partial, which goes back through
 * `change`. The hook's result is what the component draws from, and its `take` guards the moment
 * of use.
 */
import { useReducer } from "react";
import { countdownWords } from "../../bubbles/countdown";
import { DayStrip } from "../../ui/DayStrip";
import { instant } from "../../ui/dates";
import { TimeStrip } from "../../ui/TimeStrip";
import { useNow } from "../../ui/useNow";
import { useChatControls } from "../chatControls";
import { DisappearsBefore } from "./DisappearsBefore";

interface DayAndTime {
  day: string;
  clock: string;
}

/** A day and a time that people still look forward to. */
export function useMomentAhead({ day, clock }: DayAndTime, change: (part: Partial<DayAndTime>) => void) {
  // The count itself is never read: raising it only forces a render, so that a moment that has
  // just passed shows its problem.
  const [, lookAgain] = useReducer((times: number) => times + 1, 0);
  useNow();
  const at = instant(day, clock);
  return {
    ...{ day, clock, change, at },
    isAhead: isAhead(at),
    /** It may have passed since it was drawn. */
    take(use: (at: Date) => void) {
      // Asks the clock again, since `isAhead` in the result is as old as the last render.
      if (isAhead(at)) use(at);
      else lookAgain();
    },
  };
}

/**
 * A moment equal to now counts as passed, and so does an invalid date, whose NaN compares as
 * false.
 */
export function isAhead(at: Date): boolean {
  return at.getTime() > Date.now();
}

interface MomentAheadProps {
  moment: ReturnType<typeof useMomentAhead>;
  today: string;
  /** How many can be chosen. */
  days: number;
  times: string[];
  /** How long it is until then. */
  hint: (left: string) => string;
  /**
   * Takes the place of the hint once the moment isn't ahead.
   */
  problem: string;
}

export function MomentAhead({ moment, today, days, times, hint, problem }: MomentAheadProps) {
  const { day, clock, change, at } = moment;
  const { id } = useChatControls();
  return (
    <>
      <DayStrip value={day} onChange={(next) => change({ day: next })} from={today} days={days} />
      <TimeStrip
        value={clock}
        onChange={(next) => change({ clock: next })}
        times={times}
        hint={moment.isAhead ? hint(countdownWords(at.getTime(), Date.now())) : problem}
        warn={!moment.isAhead}
      />
      <DisappearsBefore conversationId={id} afterMs={at.getTime() - Date.now()} />
    </>
  );
}
