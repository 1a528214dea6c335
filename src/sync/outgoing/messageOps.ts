/*
 * Applies the person's own actions on messages to the local database and queues the operations
 * that tell the service. An action first reads the message or chat and returns early where it
 * doesn't apply. Most writes then go through `change`, which stores them with their operations in
 * one transaction and starts the outbox afterwards. Content that is still uploading is replaced in
 * place instead, stars and hidden messages are handed on through `onMarksChanged`, and typing goes
 * straight over the transport. Deleting and hiding end in `forget`, which follows the commit
 * because dropped files and media can't be rolled back.
 */
import { and, eq, sql } from "drizzle-orm";
import { removalOf } from "../../crypto/sealedReactions";
import { mediaOf } from "../../db/contentMedia";
import type { Transaction } from "../../db/handle";
import { newestSeq } from "../../db/messageQueries";
import { conversations, messages, pins, reactions } from "../../db/schema/chats";
import type { OutboxOp } from "../../db/schema/queues";
import { ftsIndex, ftsRemove, searchableText } from "../../db/search";
import type { OpaqueContent } from "../../model/content";
import { uuidv7 } from "../../model/ids";
import type { SyncContext } from "../dependencies";
import { enqueueOp } from "../enqueueOp";
import { canStillEdit, keepVersion, sameContent } from "../incoming/editHistory";
import { withoutPicture } from "../incoming/placeholders";
import { hasQueuedSend, updateSend } from "./enqueueSend";
import { cancelSend } from "./sending";
import { beforeDeletion } from "./undoDeletion";
import { hasUploads } from "./uploads";

type Message = typeof messages.$inferSelect;

/**
 * While somebody keeps typing, a chat gets one signal per this span and not one per key.
 */
const TYPING_EVERY_MS = 4000;

/** What people do with messages. Each change is written together with what the service must learn of it. */
export class MessageOps {
  /** By chat: when the service last heard that the person types. */
  private readonly typingSentAt = new Map<string, number>();

  /**
   * `serverNow` decides whether an edit is still in time; the context's `clock` stamps what is
   * stored here.
   */
  constructor(
    private readonly context: SyncContext,
    private readonly serverNow: () => number,
  ) {}

  /** False when the message may not be edited. */
  editMessage(messageId: string, content: OpaqueContent): boolean {
    const { db, clock, meId } = this.context;
    const message = this.find(messageId);
    if (!message || message.senderId !== meId || message.deletedAt !== null) return false;
    // Polls skip the time limit, though not the checks above.
    if (message.kind !== "poll" && !canStillEdit(message, this.serverNow())) return false;
    // Unchanged content counts as success, but leaves no version, no edit time and no operation.
    if (sameContent(message.content, content)) return true;

    const isMessage = eq(messages.id, messageId);
    const found = new Map([[messageId, searchableText(message.kind, content)]]);
    // A queued send without uploads may be on its way already, so such a message takes the path
    // below and its edit is queued besides the send.
    if (message.status !== "sent" && (hasUploads(db, messageId) || !hasQueuedSend(db, messageId))) {
      // It hasn't left yet and takes the content of that moment. Nobody has seen the old one.
      db.transaction((tx) => {
        tx.update(messages).set({ content }).where(isMessage).run();
        ftsIndex(tx, found);
        updateSend(tx, { ...message, content: withoutPicture(content) });
      });
      return true;
    }
    this.change((tx, enqueue) => {
      // An undecryptable message has no readable content to keep as a version. The update below
      // clears the flag, since the new content is known here.
      if (!message.undecryptable) keepVersion(tx, message);
      tx.update(messages)
        .set({ content, editedAt: clock.now(), undecryptable: false })
        .where(isMessage)
        .run();
      ftsIndex(tx, found);
      enqueue(message, "message.edit", { messageId, content });
    });
    return true;
  }

  /** For everyone. Queued for an unsent message too: its send may be on the way already. */
  deleteMessage(messageId: string) {
    const message = this.find(messageId);
    if (!message || message.deletedAt !== null) return;
    // A null `seq` means that the service's number for the message isn't known here.
    const isSent = message.seq !== null;
    const files = this.change((tx, enqueue) => {
      // Runs before the writes below wipe the content, the transcript and the reactions. For an
      // unsent or undecryptable message `undo` is false, and spreading false adds no field, so the
      // payload is just the id.
      const undo = isSent && !message.undecryptable && beforeDeletion(tx, message);
      enqueue(message, "message.delete", { messageId, ...undo });
      // The row stays, emptied and with its time of deletion, so the chat can still show that
      // something was here.
      tx.update(messages)
        .set({ deletedAt: this.context.clock.now(), content: {}, transcript: null })
        .where(eq(messages.id, messageId))
        .run();
      tx.delete(reactions).where(eq(reactions.messageId, messageId)).run();
      ftsRemove(tx, messageId);
      return isSent ? [] : cancelSend(tx, messageId);
    });
    this.forget(message, files);
  }

  /** For this person only; the key backup tells the account's other devices. */
  hideMessageLocally(messageId: string) {
    const { db, outbox, onMarksChanged } = this.context;
    const message = this.find(messageId);
    if (!message) return;
    const isSent = message.seq !== null;
    const files = db.transaction((tx) => {
      // A sent message gets `false`, which leaves its mark to be backed up; an unsent one has
      // nothing to back up and counts as done.
      tx.update(messages)
        .set({ hiddenLocally: true, marksBackedUp: !isSent })
        .where(eq(messages.id, messageId))
        .run();
      ftsRemove(tx, messageId);
      return isSent ? [] : cancelSend(tx, messageId);
    });
    this.forget(message, files);
    if (isSent) onMarksChanged();
    else void outbox.drain(); // a reply may have waited for it
  }

  toggleReaction(messageId: string, emoji: string) {
    const message = this.find(messageId);
    if (!message || message.deletedAt !== null) return;
    // One person can have several emojis on a message; just this one is flipped.
    const isSet = this.ownReactions(messageId).includes(emoji);
    this.change((tx, enqueue) => {
      if (isSet) this.removeReaction(tx, messageId, emoji);
      else this.addReaction(tx, messageId, emoji);
      if (isSet) enqueue(message, "reaction.unset", removalOf(tx, messageId, this.context.meId, emoji));
      else enqueue(message, "reaction.set", { messageId, emoji });
    });
  }

  /**
   * Makes this the person's only answer with the prefix. Choosing the present answer again takes it back, unless
   * `toggles` is false.
   */
  chooseAnswer(messageId: string, answer: string, prefix: string, toggles = true) {
    const message = this.find(messageId);
    if (!message || message.deletedAt !== null) return;
    const given = this.ownReactions(messageId).filter((emoji) => emoji.startsWith(prefix));
    // The newest answer is the current one. With A and B given in this order, choosing B removes
    // both and adds none, choosing A removes B and keeps A, and choosing C removes both and adds
    // C.
    const isCurrent = given.at(-1) === answer;
    if (isCurrent && !toggles) return;

    this.change((tx, enqueue) => {
      for (const emoji of given) {
        if (emoji === answer && !isCurrent) continue;
        this.removeReaction(tx, messageId, emoji);
        enqueue(message, "reaction.unset", removalOf(tx, messageId, this.context.meId, emoji));
      }
      // The answer was either taken back in the loop or already stood as an older one. Neither
      // case needs a new reaction.
      if (given.includes(answer)) return;
      this.addReaction(tx, messageId, answer);
      enqueue(message, "reaction.set", { messageId, emoji: answer });
    });
  }

  /** For the whole chat. */
  setPinned(messageId: string, pinned: boolean) {
    const { clock, meId } = this.context;
    const message = this.find(messageId);
    // A deleted message can't be pinned but can still be unpinned; one without a `seq` can be
    // neither.
    if (!message || message.seq === null || (pinned && message.deletedAt !== null)) return;
    const { conversationId } = message;
    this.change((tx, enqueue) => {
      if (pinned) {
        // A pin that exists already keeps its first time and person.
        tx.insert(pins)
          .values({ messageId, conversationId, pinnedBy: meId, pinnedAt: clock.now() })
          .onConflictDoNothing()
          .run();
      } else {
        tx.delete(pins).where(eq(pins.messageId, messageId)).run();
      }
      enqueue(message, "message.pin", { messageId, pinned });
    });
  }

  /** Answers whether the message is starred now. */
  toggleStar(messageId: string): boolean {
    const { db, clock, onMarksChanged } = this.context;
    const message = this.find(messageId);
    if (!message) return false;
    const starredAt = message.starredAt === null ? clock.now() : null;
    // The mark is set as not backed up in both directions, so taking a star away is passed on as
    // well. This has to be stored before `onMarksChanged` is called.
    db.update(messages).set({ starredAt, marksBackedUp: false }).where(eq(messages.id, messageId)).run();
    onMarksChanged();
    return starredAt !== null;
  }

  /** Everything in the chat that has reached this phone. */
  markRead(conversationId: string) {
    const { db } = this.context;
    const isChat = eq(conversations.id, conversationId);
    const chat = db.select().from(conversations).where(isChat).get();
    if (!chat) return;
    // The chat's last message can be here before those in between.
    const seq = Math.min(newestSeq(db, conversationId), chat.cursorSeq);
    // The mark moves forward only. With 9 as the newest and a cursor at 7, `seq` is 7; if 7 was
    // read already, nothing is written or queued.
    if (seq <= chat.myReadSeq) return;
    this.change((tx, enqueue) => {
      tx.update(conversations).set({ myReadSeq: seq }).where(isChat).run();
      enqueue({ conversationId }, "read", { seq });
    });
  }

  /** Called at every keystroke. The others stop showing it by themselves when no more comes. */
  setTyping(conversationId: string, isTyping: boolean) {
    const { clock, transport } = this.context;
    const now = clock.now();
    const sentAt = this.typingSentAt.get(conversationId);
    if (isTyping) {
      // Keystrokes at 0, 1000 and 3999 ms send one signal, and the one at 4000 ms sends the next.
      if (sentAt !== undefined && now - sentAt < TYPING_EVERY_MS) return;
      this.typingSentAt.set(conversationId, now);
    } else if (!this.typingSentAt.delete(conversationId)) {
      // Nothing was announced, so there is nothing to end. After a real end the entry is gone, and
      // the next keystroke is sent without a wait.
      return;
    }
    // Bypasses the outbox: nothing is stored, so a signal is not kept for later.
    transport.send({ type: "typing", conversationId, isTyping });
  }

  private find(messageId: string): Message | undefined {
    return this.context.db.select().from(messages).where(eq(messages.id, messageId)).get();
  }

  /** Neither the change nor an operation of it is ever stored without the other. */
  private change<Result>(write: (tx: Transaction, enqueue: Enqueue) => Result): Result {
    const { db, clock, outbox } = this.context;
    // Taken once, so every operation of one change carries the same time.
    const now = clock.now();
    const result = db.transaction((tx) =>
      write(tx, ({ conversationId }, op, payload) => {
        enqueueOp(tx, { id: uuidv7(now), conversationId, op, payload, now });
      }),
    );
    // Comes after the commit, so the outbox finds the new rows. If `write` throws, the transaction
    // rolls back and this line isn't reached. Callers don't wait for the sending.
    void outbox.drain();
    return result;
  }

  /**
   * Needs the message as it was read before the change: a deletion has emptied the stored content
   * by now, and its media couldn't be found from that.
   */
  private forget({ id, content }: Message, files: string[]) {
    const { releaseFile, forgetMedia, onMessageGone } = this.context;
    for (const file of files) releaseFile(file);
    const media = mediaOf(content);
    if (media.length > 0) forgetMedia(media);
    onMessageGone(id);
  }

  /** Oldest first. */
  private ownReactions(messageId: string): string[] {
    const { db, meId } = this.context;
    // `rowid` breaks the tie between reactions with the same time, so `chooseAnswer` gets a
    // settled last entry.
    return db
      .select({ emoji: reactions.emoji })
      .from(reactions)
      .where(and(eq(reactions.messageId, messageId), eq(reactions.userId, meId)))
      .orderBy(reactions.createdAt, sql`rowid`)
      .all()
      .map(({ emoji }) => emoji);
  }

  /**
   * The insert has no conflict clause, so both callers first make sure that the emoji isn't set.
   */
  private addReaction(tx: Transaction, messageId: string, emoji: string) {
    const { meId, clock } = this.context;
    tx.insert(reactions).values({ messageId, userId: meId, emoji, createdAt: clock.now() }).run();
  }

  private removeReaction(tx: Transaction, messageId: string, emoji: string) {
    const isOwn = and(eq(reactions.messageId, messageId), eq(reactions.userId, this.context.meId));
    tx.delete(reactions)
      .where(and(isOwn, eq(reactions.emoji, emoji)))
      .run();
  }
}

/**
 * Takes anything with a `conversationId`: most callers pass the whole message, `markRead` a bare
 * object.
 */
type Enqueue = (chat: { conversationId: string }, op: OutboxOp, payload: Record<string, unknown>) => void;
