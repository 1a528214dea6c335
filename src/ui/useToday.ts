import { useEffect, useState } from "react";
import { isoDay } from "../foundation/rules/days";

const TICK_MS = 10_000;

/** Today's date, YYYY-MM-DD: for texts that midnight makes wrong. */
export function useToday(): string {
  const [today, setToday] = useState(isoDay);
  useEffect(() => {
    const timer = setInterval(() => setToday(isoDay()), TICK_MS);
    return () => clearInterval(timer);
  }, []);
  return today;
}
