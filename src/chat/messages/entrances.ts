import type { MessageRow } from "../../bubbles/messageRow";
import type { Message } from "../../db/messageQueries";
import { useConnectionStore } from "../../sync/connectionStore";

/** Tells which messages came while the chat was open: each of them makes an entrance, once. */
export class Entrances {
  private readonly newestSeq: number;
  /** By message id. */
  private readonly known = new Map<string, boolean>();
  private readonly shown = new Set<string>();

  /** `lastSeq` is the chat's, which can be ahead of the rows that it opened with. */
  constructor(rows: readonly MessageRow[], lastSeq: number) {
    for (const { message } of rows) this.known.set(message.id, false);
    this.newestSeq = Math.max(lastSeq, ...rows.map(({ message }) => message.seq ?? 0));
  }

  /** Decided at first sight. Not so for older messages, nor for the many that come after a time offline. */
  isNew({ id, seq, status }: Message): boolean {
    const known = this.known.get(id);
    if (known !== undefined) return known;
    const isLater = seq === null || seq > this.newestSeq;
    const isCatchingUp = status === "sent" && useConnectionStore.getState().state !== "synced";
    const isNew = isLater && !isCatchingUp;
    this.known.set(id, isNew);
    return isNew;
  }

  isDue(message: Message): boolean {
    return this.isNew(message) && !this.shown.has(message.id);
  }

  made({ id }: Message) {
    this.shown.add(id);
  }
}
