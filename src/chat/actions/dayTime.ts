import { formatDayLabel, formatTime, isSameDay } from "../../ui/dates";

/** What waits to be opened may do so for two weeks: the time alone would leave open of which day. */
export function dayTime(at: number): string {
  return isSameDay(at, Date.now()) ? formatTime(at) : `${formatDayLabel(at)}, ${formatTime(at)}`;
}
