import { z } from "zod";
import { SealedReactionBody } from "../../src/model/views";
import type { Store } from "../store";

const Envelope = z.object({
  e2ee: z.literal(1),
  sk: SealedReactionBody.shape.sk,
  it: SealedReactionBody.shape.it,
  dv: SealedReactionBody.shape.dv,
});

/**
 * Remembers which step of which sender key sealed this, for phones that will miss the key. Only for the sender's
 * own devices: a newcomer who names another's could ask for its key from before they came.
 */
export function noteEnvelope(
  store: Store,
  senderId: string,
  about: { chatId: string; messageSeq: number },
  content: object,
) {
  const { data } = Envelope.safeParse(content);
  if (!data) return;
  store.run(
    `insert or ignore into envelopes (device_id, key_id, iteration, conversation_id, message_seq)
     select id, ?, ?, ?, ? from devices where id = ? and user_id = ?`,
    data.sk,
    data.it,
    about.chatId,
    about.messageSeq,
    data.dv,
    senderId,
  );
}
