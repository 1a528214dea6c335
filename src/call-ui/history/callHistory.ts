import { callText } from "../../bubbles/notices";
import type { CallHistoryEntry } from "../../db/callQueries";
import { formatDayLabel, startOfDay } from "../../ui/dates";

/** A call of the past, as this person sees it. */
export interface CallEntry extends CallHistoryEntry {
  isOutgoing: boolean;
  /** Others called, and this person was not there. */
  isMissed: boolean;
  /** How it went, in one line. */
  summary: string;
}

export type HistoryItem =
  | { type: "day"; key: string; label: string }
  | { type: "call"; key: string; call: CallEntry; isFirstOfDay: boolean };

/** Each day under its name. The calls come newest first. */
export function historyItems(
  entries: readonly CallHistoryEntry[],
  meId: string,
  now = Date.now(),
): HistoryItem[] {
  let day: number | null = null;
  return entries.flatMap((entry): HistoryItem[] => {
    const before = day;
    day = startOfDay(entry.at);
    const isFirstOfDay = day !== before;
    const call = { type: "call", key: entry.id, call: callEntry(entry, meId), isFirstOfDay } as const;
    return isFirstOfDay
      ? [{ type: "day", key: `day:${day}`, label: formatDayLabel(entry.at, now) }, call]
      : [call];
  });
}

function callEntry(entry: CallHistoryEntry, meId: string): CallEntry {
  const { startedBy, missed, participants } = entry.content;
  const isOutgoing = startedBy === meId;
  const isMissed = !isOutgoing && (missed || !participants.includes(meId));
  return { ...entry, isOutgoing, isMissed, summary: callSummary(entry, isMissed, meId) };
}

/** A call that others answered has a length, but not for whoever missed it. */
function callSummary({ content }: CallHistoryEntry, isMissed: boolean, meId: string): string {
  return callText({ ...content, missed: content.missed || isMissed }, meId);
}
