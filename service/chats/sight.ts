import type { Store } from "../store";

/** From joining, or from the first message that was handed over, to leaving. Open at its end while it lasts. */
type Span = { from_seq: number; to_seq: number | null };

/**
 * What one person may see of a chat: the messages sent while they were in it, and everything about them. All
 * else stands in its place as an event without meaning, so that the numbers go on without a hole.
 */
export class Sight {
  private readonly spans: Span[];

  constructor(store: Store, chatId: string, userId: string) {
    this.spans = store.all<Span>(
      "select from_seq, to_seq from spans where conversation_id = ? and user_id = ? order by from_seq",
      chatId,
      userId,
    );
  }

  sees(messageSeq: number): boolean {
    return this.spans.some(
      ({ from_seq, to_seq }) => messageSeq >= from_seq && (to_seq === null || messageSeq <= to_seq),
    );
  }

  /** Where the chat ended for somebody who left; null while they are in it. */
  get end(): number | null {
    const ends = this.spans.map(({ to_seq }) => to_seq);
    return ends.reduce((latest, end) => (latest === null || end === null ? null : Math.max(latest, end)), 0);
  }
}

export function openSpan(store: Store, chatId: string, userId: string, from: number) {
  store.put("spans", { conversation_id: chatId, user_id: userId, from_seq: from });
}

export function closeSpan(store: Store, chatId: string, userId: string, to: number) {
  store.run(
    "update spans set to_seq = ? where conversation_id = ? and user_id = ? and to_seq is null",
    to,
    chatId,
    userId,
  );
}
