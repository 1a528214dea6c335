import { useRef, useState } from "react";
import { errorMessage } from "../foundation/errorMessage";

/**
 * What a form sends: one attempt at a time, and the text of the last failure, until something is typed that may mend it.
 * `Kind` tells several buttons apart.
 */
export function useAttempt<Kind extends string>(textOf: (failure: unknown) => string = errorMessage) {
  // Set at once: a second tap can come before the button shows that it is busy.
  const isUnderWay = useRef(false);
  const [running, setRunning] = useState<Kind | null>(null);
  const [error, setError] = useState<string | null>(null);

  const attempt = async (kind: Kind, send: () => Promise<unknown>) => {
    if (isUnderWay.current) return;
    isUnderWay.current = true;
    setRunning(kind);
    setError(null);
    try {
      await send();
    } catch (failure) {
      setError(textOf(failure));
    } finally {
      isUnderWay.current = false;
      setRunning(null);
    }
  };
  return { running, error, attempt, forgetError: () => setError(null) };
}
