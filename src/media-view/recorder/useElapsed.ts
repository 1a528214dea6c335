import { useEffect, useState } from "react";

const TICK_MS = 100;

/** In ms, as long as it is shown. */
export function useElapsed(since: number): number {
  const [now, setNow] = useState(since);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, []);
  return Math.max(0, now - since);
}
