import { useCallback, useSyncExternalStore } from "react";

/** A media room, or one of the people in it. */
interface Emitter {
  on(event: string, listener: () => void): unknown;
  off(event: string, listener: () => void): unknown;
}

/**
 * Reads anew at each of the events; whoever asks is drawn again only when the value differs. The list of events has to be
 * the same one each time.
 */
export function useRoomValue<Value extends string | number | boolean | null | object>(
  source: object,
  events: readonly string[],
  read: () => Value,
): Value {
  const subscribe = useCallback(
    (listener: () => void) => {
      const emitter = source as Emitter;
      for (const event of events) emitter.on(event, listener);
      return () => {
        for (const event of events) emitter.off(event, listener);
      };
    },
    [source, events],
  );
  return useSyncExternalStore(subscribe, read);
}
