import type { AppDatabase } from "../../db/handle";
import { note, noted } from "../../db/notes";
import { isJsonObject } from "../../model/json";
import type { RingPush } from "./callPushes";

const KEY = "calls:over";
const KEPT = 20;

/**
 * When calls stopped ringing here. The push that tells so can overtake the one that rings, and the app may have ended
 * in between.
 */
export function endedRings(db: AppDatabase) {
  const read = (): Record<string, unknown> => {
    try {
      const ended: unknown = JSON.parse(noted(db, KEY) ?? "{}");
      return isJsonObject(ended) ? ended : {};
    } catch {
      return {};
    }
  };
  return {
    note(callId: string, now = Date.now()) {
      const { [callId]: _, ...others } = read();
      const ended = Object.fromEntries([...Object.entries(others), [callId, now]].slice(-KEPT));
      try {
        note(db, KEY, JSON.stringify(ended));
      } catch {
        // A late ring ends after its time.
      }
    },
    isOver({ callId, ringId = callId, rungAt }: Pick<RingPush, "callId" | "ringId" | "rungAt">): boolean {
      const endedAt = read()[callId];
      if (typeof endedAt !== "number") return false;
      // A call can ring again. Only then is it left to two clocks which came first.
      return ringId === callId || !rungAt || Date.parse(rungAt) <= endedAt;
    },
  };
}
