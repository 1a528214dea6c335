import type { ConversationEvent } from "../../model/events";

export type HeldChange = Extract<ConversationEvent, { type: "message.edited" | "message.deleted" }>;

const MAX_HELD = 200;

/** The last edit or deletion of each message that isn't stored yet. */
export class HeldChanges {
  private changes = new Map<string, HeldChange>();

  hold(change: HeldChange) {
    const { messageId } = change;
    if (this.changes.get(messageId)?.type === "message.deleted") return;
    this.changes.delete(messageId); // so that it goes to the end
    this.changes.set(messageId, change);
    const [oldest] = this.changes.keys();
    if (this.changes.size > MAX_HELD && oldest !== undefined) this.changes.delete(oldest);
  }

  take(messageId: string): HeldChange | undefined {
    const change = this.changes.get(messageId);
    this.changes.delete(messageId);
    return change;
  }

  /** For a chat whose history is fetched anew: it holds whatever still counts. */
  forget(conversationId: string) {
    for (const [messageId, change] of this.changes) {
      if (change.conversationId === conversationId) this.changes.delete(messageId);
    }
  }

  /** For work in a transaction: when it fails, nothing that it took or held counts. */
  restoredOnFailure<Result>(work: () => Result): Result {
    const before = new Map(this.changes);
    try {
      return work();
    } catch (error) {
      this.changes = before;
      throw error;
    }
  }
}
