/*
 * Lets a day and a time be picked and shows how the date helpers word the result. Both strips feed
 * one moment, which is compared with a clock that `useNow` supplies.
 */
import { useState } from "react";
import { addDays, isoDay } from "../../foundation/rules/days";
import { DayStrip } from "../DayStrip";
import { formatStamp, instant, laterChoices, timeAgo, whenLabel, whenPhrase } from "../dates";
import { ThemedText } from "../Text";
import { TimeStrip } from "../TimeStrip";
import { useNow } from "../useNow";

const TIMES = ["08:00", "09:00", "12:00", "15:00", "18:00", "20:00", "21:30", "23:59"];
const PRESETS = [
  { minutes: 20, label: "In 20 minutes" },
  { minutes: 60, label: "In an hour" },
];

export function Dates() {
  const now = new Date(useNow());
  // Keeps the time of the first render, so that the "opened" text has a fixed point to count from.
  const [openedAt] = useState(now);
  const today = isoDay(now);
  // Only the first render's day counts: 20 days ahead, well inside the strip's 365.
  const [day, setDay] = useState(addDays(today, 20));
  const [time, setTime] = useState("18:00");
  // Worked out anew on each render. A moment equal to `now` counts as passed.
  const chosen = instant(day, time);
  return (
    <>
      <DayStrip value={day} onChange={setDay} from={today} days={365} />
      <TimeStrip
        value={time}
        onChange={setTime}
        times={TIMES}
        hint={chosen > now ? whenPhrase(chosen, now) : "That time has passed"}
        warn={chosen <= now}
      />
      <ThemedText secondary>
        {formatStamp(chosen.getTime())} · opened {timeAgo(openedAt.getTime(), now.getTime())}
      </ThemedText>
      {laterChoices(now, PRESETS).map(({ key, label, at }) => (
        <ThemedText key={key}>
          {label}: {whenLabel(at, now)}
        </ThemedText>
      ))}
    </>
  );
}
