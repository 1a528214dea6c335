import type * as core from "../../crypto/core";
import { areNewerReadersSeen, hasNewerReaders } from "../../crypto/keyRights";
import { hasStrangersSince, timeInChat } from "../../crypto/readers";
import type { AppDatabase } from "../../db/handle";
import type { OpaqueContent } from "../../model/content";
import type { Clock } from "../clock";
import { type TextInChat, type WrittenText, writtenHere } from "./writtenTexts";

interface Sealing {
  db: AppDatabase;
  clock: Clock;
  e2ee: Pick<core.E2ee, "sealContent">;
}

/** A look each minute falls into it. */
const DUE_SOON_MS = 120_000;

/**
 * Whoever came to the chat since a text was sealed, or has other keys now, could not read it once it is sent. It is
 * sealed anew for them when the person here has seen that, or when it is due: a key that is shown for a moment would read
 * it days before it is sent. Somebody whose joining no event tells gets nothing. Only what was written here is sealed:
 * the service's list can hold anything, and this signs it in the person's name.
 */
export async function sealedAnew(
  { db, clock, e2ee }: Sealing,
  text: TextInChat,
  meId: string,
  isSentNow: boolean,
): Promise<{ sealed: OpaqueContent; written: WrittenText } | null> {
  const { id, conversationId } = text;
  const written = writtenHere(db, text);
  if (!written || !hasNewerReaders(db, conversationId, meId, written.sealedAt)) return null;
  const { content, sealedAt: sealedBefore, sendAt } = written;
  const mayGo = () => {
    if (isSentNow) return true;
    if (hasStrangersSince(db, conversationId, meId, sealedBefore)) return false;
    const isDue = Math.abs(sendAt - clock.now()) < DUE_SOON_MS;
    return isDue || areNewerReadersSeen(db, conversationId, meId, sealedBefore);
  };
  if (!mayGo()) return null;
  const sealedAt = timeInChat(db, conversationId, clock.now());
  const sealed = await e2ee.sealContent(conversationId, id, "text", content);
  // Other keys may have been shown just then.
  return sealed && mayGo() ? { sealed, written: { ...written, sealedAt } } : null;
}
