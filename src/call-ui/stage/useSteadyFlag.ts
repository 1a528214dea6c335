import { useEffect, useState } from "react";

/** Turns only once the value has stayed for so long, in ms. It begins as false. */
export function useSteadyFlag(value: boolean, onAfterMs: number, offAfterMs: number): boolean {
  const [flag, setFlag] = useState(false);
  useEffect(() => {
    if (value === flag) return;
    const timer = setTimeout(() => setFlag(value), value ? onAfterMs : offAfterMs);
    return () => clearTimeout(timer);
  }, [value, flag, onAfterMs, offAfterMs]);
  return flag;
}
