import { markEncrypted } from "../crypto/core";
import { db } from "../db/connection";
import { getConversation } from "../db/conversationQueries";
import { getMessage } from "../db/messageQueries";
import { LIMITS } from "../model/limits";
import { systemClock } from "../sync/clock";
import type { SyncEngine } from "../sync/engine";
import { Sending } from "../sync/outgoing/sending";
import { send } from "../sync/send";
import { deliverAnswer } from "./deliverAnswer";
import type { Answer } from "./responses";

/** Nobody has the answer yet, but it stands in its chat: refused, or until there is a network again. */
export class AnswerError extends Error {
  override readonly name = "AnswerError";

  constructor(
    readonly code: "refused" | "waiting",
    readonly messageId: string,
  ) {
    super();
  }
}

/** Into the outbox, and out of it at once: nobody knows when the app is opened again. */
export async function sendAnswer(answer: Answer, engine: SyncEngine | null) {
  const { id, userId } = answer;
  if (engine?.state === "synced") return queue(answer, engine);
  queue(answer, outboxAlone(userId));
  const outcome = await deliverAnswer(id).catch(() => "waiting" as const);
  if (outcome !== "sent") throw new AnswerError(outcome, id);
}

function queue(answer: Answer, road: Pick<SyncEngine, "meId" | "sendMessages">) {
  const { id, userId, conversationId, text, isToSealed } = answer;
  // By an earlier run of the app. It may have arrived since, and nothing may be said against it now.
  if (getMessage(db, id)) return;
  // Nothing is sealed for a chat before it is known who is in it. It comes with the next connection.
  if (!getConversation(db, conversationId)) throw new Error("The chat is new to this phone");
  if (text.length > LIMITS.MAX_TEXT_CHARS) throw new Error("Too long for one message");
  // The service could claim that the chat isn't sealed by now.
  if (isToSealed) markEncrypted(db, conversationId);
  send([{ id, conversationId, kind: "text", content: { type: "text", text } }], userId, road);
}

/** Where no engine is in step with the service. */
function outboxAlone(meId: string): Pick<SyncEngine, "meId" | "sendMessages"> {
  const outbox = { drain: async () => {} };
  const uploads = { processUploads: async () => {} };
  const sending = new Sending({ db, clock: systemClock, meId, outbox }, uploads, () => {});
  return { meId, sendMessages: (messages) => sending.sendMessages(messages) };
}
