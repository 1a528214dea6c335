import { useEffect, useState } from "react";

/** The second tap of a double one comes within this time, says Android. */
const DOUBLE_TAP_MS = 300;

/**
 * False for a moment after something has opened. Who taps twice means the button that opened it both times, and would
 * press what now lies in its place.
 */
export function useTakesTaps(isOpen = true): boolean {
  const [takesTaps, setTakesTaps] = useState(false);
  useEffect(() => {
    if (!isOpen) return;
    const timer = setTimeout(() => setTakesTaps(true), DOUBLE_TAP_MS);
    return () => {
      clearTimeout(timer);
      setTakesTaps(false);
    };
  }, [isOpen]);
  return takesTaps;
}
