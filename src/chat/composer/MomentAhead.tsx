import { useReducer, useState } from "react";
import { countdownWords } from "../../bubbles/countdown";
import { DayStrip } from "../../ui/DayStrip";
import { instant } from "../../ui/dates";
import { TimeStrip } from "../../ui/TimeStrip";
import { useNow } from "../../ui/useNow";
import { useChatControls } from "../chatControls";
import { DisappearsBefore } from "./DisappearsBefore";

/** A day and a time that people still look forward to. */
export function useMomentAhead(firstDay: string, firstClock: string) {
  const [day, setDay] = useState(firstDay);
  const [clock, setClock] = useState(firstClock);
  const [, lookAgain] = useReducer((times: number) => times + 1, 0);
  useNow();
  const at = instant(day, clock);
  return {
    ...{ day, setDay, clock, setClock, at },
    isAhead: isAhead(at),
    /** It may have passed since it was drawn. */
    take(use: (at: Date) => void) {
      if (isAhead(at)) use(at);
      else lookAgain();
    },
  };
}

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
  problem: string;
}

export function MomentAhead({ moment, today, days, times, hint, problem }: MomentAheadProps) {
  const { day, setDay, clock, setClock, at } = moment;
  const { id } = useChatControls();
  return (
    <>
      <DayStrip value={day} onChange={setDay} from={today} days={days} />
      <TimeStrip
        value={clock}
        onChange={setClock}
        times={times}
        hint={moment.isAhead ? hint(countdownWords(at.getTime(), Date.now())) : problem}
        warn={!moment.isAhead}
      />
      <DisappearsBefore conversationId={id} afterMs={at.getTime() - Date.now()} />
    </>
  );
}
