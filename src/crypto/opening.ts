import { and, desc, eq } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { messageEdits, messages } from "../db/schema/chats";
import { sealedReactions, senderKeys } from "../db/schema/encryption";
import { ftsIndex, searchableText } from "../db/search";
import { errorText } from "../foundation/errorText";
import { type OpaqueContent, PollContent } from "../model/content";
import { isJsonObject } from "../model/json";
import { LIMITS } from "../model/limits";
import { pollAfterEdit } from "../model/pollRules";
import { keepableContent, withoutDepths } from "../model/receivedContent";
import type { E2eePhone } from "./binding";
import { fromB64, fromJson, sha256, toB64, utf8 } from "./primitives";
import { isSealed } from "./sealedChats";
import {
  reactionContext,
  type SealedReactionRow,
  showSealedReaction,
  unopenedReactions,
} from "./sealedReactions";
import { type ChainPosition, chainKeyAt, decryptMessage, type Envelope, isEnvelope } from "./senderKeys";

/** A message or an edit of it, as the service delivered it. */
type ReceivedContent = {
  id: string;
  conversationId: string;
  senderId: string;
  kind: string;
  content: OpaqueContent;
};

export type OpenedContent = {
  /** The envelope itself as long as it can't be opened. */
  content: OpaqueContent;
  encrypted: boolean;
  undecryptable: boolean;
};

type ReceivedReaction = Omit<SealedReactionRow, "emoji">;

type MissingKeyListener = (conversationId: string, senderDeviceId: string, keyId: string) => void;

/** What says which message an envelope belongs to. For a reaction, its id and kind stand for the message's. */
type Origin = Omit<ReceivedContent, "content">;

const MAX_REFUSED = 1000;

/**
 * Opens what others sealed. Everything here is synchronous and takes the caller's database, so that it can run
 * inside a transaction.
 */
export class Opener {
  /** How far each chain was walked, so that messages in order cost one step each. */
  private readonly positions = new Map<string, ChainPosition>();
  /** Attempts that failed, by message. What comes again just as it was needn't be tried again. */
  private readonly refused = new Map<string, string>();

  constructor(
    private readonly phone: E2eePhone,
    private readonly onMissingKey: MissingKeyListener,
  ) {}

  forget() {
    this.positions.clear();
    this.refused.clear();
  }

  openContent(db: AppDatabase, message: ReceivedContent): OpenedContent {
    const { content } = message;
    if (!isEnvelope(content)) {
      return { content: keepableContent(message.kind, content), encrypted: false, undecryptable: false };
    }
    const opened = this.openJson(db, content, message);
    return isJsonObject(opened)
      ? { content: keepableContent(message.kind, opened), encrypted: true, undecryptable: false }
      : { content: withoutDepths(content), encrypted: true, undecryptable: true };
  }

  /**
   * For contents that only this account can have written. Null when they can't be opened here, or when the service
   * could have written them: a chat that is sealed gets nothing in the clear from this account.
   */
  openOwn(db: AppDatabase, message: Omit<ReceivedContent, "senderId">): OpaqueContent | null {
    if (!isEnvelope(message.content)) return isSealed(db, message.conversationId) ? null : message.content;
    const session = this.phone.session();
    if (!session) return null;
    const { content, undecryptable } = this.openContent(db, { ...message, senderId: session.userId });
    return undecryptable ? null : content;
  }

  receiveSealedReaction(db: AppDatabase, reaction: ReceivedReaction) {
    const isReaction = eq(sealedReactions.id, reaction.id);
    const stored = db.select().from(sealedReactions).where(isReaction).get();
    if (stored && stored.emoji !== null) {
      // An id stays with the reaction it was first opened for.
      const isSame =
        stored.userId === reaction.userId &&
        stored.messageId === reaction.messageId &&
        stored.conversationId === reaction.conversationId;
      if (!isSame) return;
      db.update(sealedReactions).set({ createdAt: reaction.createdAt }).where(isReaction).run();
      showSealedReaction(db, { ...reaction, emoji: stored.emoji });
      return;
    }

    const row = { ...reaction, emoji: this.openReaction(db, reaction) };
    const { id, ...changes } = row;
    db.insert(sealedReactions)
      .values(row)
      .onConflictDoUpdate({ target: sealedReactions.id, set: changes })
      .run();
    if (row.emoji !== null) showSealedReaction(db, { ...reaction, emoji: row.emoji });
  }

  /** After keys arrived: opens what waited for them, in one chat or in all. The count is that of messages. */
  retryUndecryptable(db: AppDatabase, conversationId?: string): number {
    const waiting = db
      .select()
      .from(messages)
      .where(
        and(
          eq(messages.undecryptable, true),
          conversationId === undefined ? undefined : eq(messages.conversationId, conversationId),
        ),
      )
      .orderBy(messages.seq)
      .all();
    return db.transaction((tx) => {
      const opened = waiting.filter((message) => this.retryMessage(tx, message));
      for (const reaction of unopenedReactions(tx, conversationId)) this.retryReaction(tx, reaction);
      return opened.length;
    });
  }

  private retryMessage(db: AppDatabase, message: typeof messages.$inferSelect): boolean {
    const opened = this.openContent(db, message);
    if (opened.undecryptable) return false;
    const content = afterEdit(db, message, opened.content);
    db.update(messages)
      .set({ content, undecryptable: false, encrypted: true })
      .where(eq(messages.id, message.id))
      .run();

    const text = searchableText(message.kind, content);
    if (text !== null && message.deletedAt === null && !message.hiddenLocally) {
      ftsIndex(db, new Map([[message.id, text]]));
    }
    return true;
  }

  private retryReaction(db: AppDatabase, reaction: SealedReactionRow) {
    const emoji = this.openReaction(db, reaction);
    if (emoji === null) return;
    db.update(sealedReactions).set({ emoji }).where(eq(sealedReactions.id, reaction.id)).run();
    showSealedReaction(db, { ...reaction, emoji });
  }

  private openReaction(db: AppDatabase, reaction: ReceivedReaction): string | null {
    const { id, conversationId, messageId, userId, sealed } = reaction;
    if (!isEnvelope(sealed)) return null;
    const { kind } = reactionContext(conversationId, id, messageId, sealed.dv);
    const opened = this.openJson(db, sealed, { id, conversationId, senderId: userId, kind });
    const emoji = isJsonObject(opened) ? opened.emoji : null;
    const isReaction = typeof emoji === "string" && emoji !== "" && emoji.length <= LIMITS.MAX_REACTION_CHARS;
    return isReaction ? emoji : null;
  }

  /** What was sealed, or undefined. */
  private openJson(db: AppDatabase, envelope: Envelope, origin: Origin): unknown {
    const key = db
      .select()
      .from(senderKeys)
      .where(keyWhere(origin.conversationId, envelope.dv, envelope.sk))
      .get();
    // A key of somebody else is a missing one as well: anybody can send a key under another device's name, and
    // only that device's answer puts it right.
    if (!key || key.senderUserId !== origin.senderId || envelope.it < key.baseIteration) {
      this.onMissingKey(origin.conversationId, envelope.dv, envelope.sk);
      return undefined;
    }
    const refused = this.refused.get(origin.id);
    if (refused !== undefined && refused === attemptName(key, envelope, origin)) return undefined;
    try {
      return fromJson(this.decrypt(key, envelope, origin));
    } catch (error) {
      if (this.refused.size >= MAX_REFUSED) this.refused.clear();
      this.refused.set(origin.id, attemptName(key, envelope, origin));
      this.phone.log("could not open a message", { id: origin.id, error: errorText(error) });
      return undefined;
    }
  }

  private decrypt(key: typeof senderKeys.$inferSelect, envelope: Envelope, origin: Origin): Uint8Array {
    const { conversationId, id: messageId, kind } = origin;
    const signingPublic = fromB64(key.signingPublic);
    // The signing key tells chains apart when one row takes the place of another.
    const chain = [conversationId, envelope.dv, key.keyId, key.signingPublic].join("|");
    const reached = this.positions.get(chain);
    const start =
      reached && reached.iteration <= envelope.it
        ? reached
        : { iteration: key.baseIteration, chainKey: fromB64(key.baseChainKey) };

    const plaintext = decryptMessage({ keyId: key.keyId, ...start, signingPublic }, envelope, {
      conversationId,
      messageId,
      kind,
      senderDeviceId: envelope.dv,
    });
    // Only now: a forged envelope must not move the position.
    this.positions.set(chain, { iteration: envelope.it, chainKey: chainKeyAt(start, envelope.it) });
    return plaintext;
  }
}

/** All that decides whether an envelope opens. Hashed, since it may be long. */
function attemptName(key: typeof senderKeys.$inferSelect, envelope: Envelope, origin: Origin): string {
  const { conversationId, kind } = origin;
  const { baseIteration, baseChainKey, signingPublic } = key;
  const { it, n, c, sg } = envelope;
  const all = [conversationId, kind, baseIteration, baseChainKey, signingPublic, it, n, c, sg];
  return toB64(sha256(utf8(JSON.stringify(all))));
}

/** Picks one row of the sender keys. */
export function keyWhere(conversationId: string, senderDeviceId: string, keyId: string) {
  return and(
    eq(senderKeys.conversationId, conversationId),
    eq(senderKeys.senderDeviceId, senderDeviceId),
    eq(senderKeys.keyId, keyId),
  );
}

/** An edit that opens late may change no more of a poll than one that opened at once. */
function afterEdit(db: AppDatabase, message: typeof messages.$inferSelect, content: OpaqueContent) {
  if (message.kind !== "poll" || message.editedAt === null) return content;
  const lastReadable = db
    .select({ content: messageEdits.content })
    .from(messageEdits)
    .where(eq(messageEdits.messageId, message.id))
    .orderBy(desc(messageEdits.id))
    .get();
  const poll = PollContent.safeParse(lastReadable?.content);
  if (!poll.success) return content;
  return pollAfterEdit(poll.data, content, message.serverTs ?? message.clientTs, message.editedAt);
}
