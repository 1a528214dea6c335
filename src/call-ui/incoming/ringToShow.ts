import { myRing } from "../../calls/callStore";
import { ringsIn } from "../../db/chatNotifications";
import type { AppDatabase } from "../../db/handle";
import type { CallState } from "../../model/callState";

interface Listener {
  meId: string;
  /** Calls in muted chats, too. */
  hearsMuted: boolean;
  /** Rings that have gone on for too long. */
  expired: readonly string[];
}

/** Of the calls that ring, the first that may be heard: one in a muted chat must not hide the next. */
export function ringToShow(
  db: AppDatabase,
  calls: readonly CallState[],
  { meId, hearsMuted, expired }: Listener,
): CallState | null {
  const mayRing = (call: CallState) =>
    !expired.includes(myRing(call, meId)) && ringsIn(db, call.conversationId, hearsMuted);
  return calls.find(mayRing) ?? null;
}
