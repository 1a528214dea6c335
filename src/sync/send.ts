import { verifiedChangesIn } from "../crypto/identity";
import { db } from "../db/connection";
import type { AppDatabase } from "../db/handle";
import { whyClosedIn } from "../db/whyClosed";
import { msg } from "../foundation/i18n";
import type { SyncEngine } from "./engine";
import { getEngine } from "./engineInUse";
import type { OutgoingMessage } from "./outgoing/sending";

export type SendRefusal = "closed" | "code-changed";

export class SendError extends Error {
  override readonly name = "SendError";

  constructor(
    readonly code: SendRefusal,
    message: string,
  ) {
    super(message);
  }
}

/**
 * The one way for people's words into the outbox, from a page, a list or a notification. All of them go, or none: a chat
 * that takes nothing now makes this fail with a `SendError`. Pages ask about changed codes before. `meId` is who wrote
 * them; somebody else may have signed in since.
 */
export function send(
  messages: readonly OutgoingMessage[],
  meId: string,
  road: Pick<SyncEngine, "meId" | "sendMessages"> = getEngine(),
): string[] {
  if (road.meId !== meId) throw new Error(msg("Something went wrong"));
  for (const conversationId of new Set(messages.map((message) => message.conversationId))) {
    const error = sendErrorIn(db, conversationId, meId);
    if (error) throw error;
  }
  return road.sendMessages(messages);
}

/** Why a chat takes nothing from this person now. Whoever has a new code couldn't read it, or is somebody else. */
export function sendErrorIn(db: AppDatabase, conversationId: string, meId: string): SendError | null {
  const whyClosed = whyClosedIn(db, conversationId, meId);
  if (whyClosed) return new SendError("closed", whyClosed);
  if (verifiedChangesIn(db, conversationId, meId).length === 0) return null;
  return new SendError("code-changed", msg("Compare the new code before you send anything private."));
}
