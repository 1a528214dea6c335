import { eq } from "drizzle-orm";
import { hasFileKeys } from "../db/contentMedia";
import type { AppDatabase } from "../db/handle";
import { conversations, messages } from "../db/schema/chats";
import { sealedReactions, senderKeys } from "../db/schema/encryption";
import { msg } from "../foundation/i18n";
import { TransportError } from "../foundation/transportError";
import { isAnswerReaction } from "../model/answerReactions";
import { type ClientFrame, MAX_SEALED_UNSET } from "../model/clientFrames";
import type { OpaqueContent } from "../model/content";
import { mentionedUserIds } from "../model/contentRules";
import { uuidv7 } from "../model/ids";
import type { E2eeJob, E2eePhone } from "./binding";
import type { DevicePlan, DevicePlans } from "./devicePlans";
import { E2eeError } from "./e2eeError";
import { keyWhere } from "./opening";
import { nextOwnKey, type OwnKeys, type SenderKeyRow } from "./ownKeys";
import { toB64, utf8 } from "./primitives";
import { timeInChat } from "./readers";
import { isSealed, wereKeysHere } from "./sealedChats";
import { noteForRemoval, type QueuedRemoval, reactionContext, sealedIdsOf } from "./sealedReactions";
import { type Envelope, encryptMessage, isEnvelope, type MessageContext } from "./senderKeys";

type Frame<Type extends ClientFrame["type"]> = Extract<ClientFrame, { type: Type }>;

/** Reactions are filled up to this size, so that their length doesn't tell which one it is. */
const REACTION_BLOCK = 128;

const NO_KEYS_TO_SEND = msg("Set up encryption to send here");
const NO_KEYS_TO_REACT = msg("Set up encryption to react here");

/** Seals what leaves the phone. A chat that was ever sealed never gets anything in the clear again. */
export class Sealing {
  /** By chat: its last job. Two jobs at once would seal with the same key at the same position. */
  private readonly queues = new Map<string, Promise<unknown>>();

  constructor(
    private readonly phone: E2eePhone,
    private readonly plans: DevicePlans,
    private readonly ownKeys: OwnKeys,
  ) {}

  /** What the outbox runs every frame through, at each attempt. */
  async sealFrame(frame: ClientFrame): Promise<ClientFrame> {
    switch (frame.type) {
      case "message.send":
        return this.sealSend(frame);
      case "message.edit":
        return this.sealEdit(frame);
      case "reaction.set":
      case "reaction.unset":
        return this.sealReactionFrame(frame);
      default:
        return frame;
    }
  }

  async sealSend(frame: Frame<"message.send">): Promise<Frame<"message.send">> {
    const content = await this.sealContent(frame.conversationId, frame.id, frame.kind, frame.content);
    if (!content) {
      // Its files were sealed when everybody still had keys; the files' own keys must not follow in the clear.
      if (frame.kind === "viewonce") {
        throw new TransportError("forbidden", "View once needs end-to-end encryption");
      }
      if (hasFileKeys(frame.content)) {
        throw new TransportError("forbidden", "Sealed files need end-to-end encryption");
      }
      return frame;
    }
    const mentions = mentionedUserIds(frame.content);
    return { ...frame, content, ...(mentions.length > 0 && { mentions }) };
  }

  /** Null: the chat isn't sealed, and the content goes as it is. */
  async sealContent(
    conversationId: string,
    messageId: string,
    kind: string,
    content: OpaqueContent,
  ): Promise<OpaqueContent | null> {
    // A friend's text can have the members of an envelope, and be forwarded from here.
    if (isEnvelope(content) && !("type" in content)) return content;
    return this.serialized(conversationId, async () => {
      const job = this.jobFor(conversationId, NO_KEYS_TO_SEND);
      if (!job) return null;
      const plan = await this.plans.planFor(job, conversationId);
      if (!isChatHere(job.db, conversationId)) {
        // A notification can lead into a chat before the phone knows who is in it: nobody would get the key.
        throw new TransportError("behind", "The chat is new to this phone");
      }
      if (!plan.encrypt) return null;
      const key = await this.ownKeys.sendingKey(job, conversationId, plan);
      const senderDeviceId = job.session.deviceId;
      const message = { conversationId, messageId, kind, senderDeviceId };
      const envelope = sealWith(job, key, message, utf8(JSON.stringify(content)));
      this.plans.markEncrypted(job.db, conversationId);
      return { ...envelope };
    });
  }

  /** Whether files for this chat must be sealed before they are uploaded. */
  async sealsMedia(conversationId: string): Promise<boolean> {
    const job = this.jobFor(conversationId, NO_KEYS_TO_SEND);
    return job !== null && (await this.plans.planFor(job, conversationId)).encrypt;
  }

  private async sealEdit(frame: Frame<"message.edit">): Promise<ClientFrame> {
    const message = this.messageOf(frame.messageId, msg("The message to edit is gone"), NO_KEYS_TO_SEND);
    const { conversationId, kind } = message;
    const content = await this.sealContent(conversationId, frame.messageId, kind, frame.content);
    return content ? { ...frame, content } : frame;
  }

  private async sealReactionFrame(frame: Frame<"reaction.set" | "reaction.unset">): Promise<ClientFrame> {
    const { conversationId } = this.messageOf(frame.messageId, msg("The message is gone"), NO_KEYS_TO_REACT);
    return frame.type === "reaction.set"
      ? this.sealReaction(frame, conversationId)
      : this.sealRemoval(frame, conversationId);
  }

  private sealReaction(frame: Frame<"reaction.set">, conversationId: string): Promise<ClientFrame> {
    const { ref, messageId, emoji } = frame;
    return this.serialized(conversationId, async () => {
      const job = this.jobFor(conversationId, NO_KEYS_TO_REACT);
      if (!job) return frame;
      const plan = await this.plans.planFor(job, conversationId);
      if (!plan.encrypt || !(await this.reactionsSealable(job, conversationId, plan))) return frame;

      const key = await this.ownKeys.sendingKey(job, conversationId, plan);
      const { userId, deviceId } = job.session;
      // The same reaction again replaces the first one.
      const reactionId = sealedIdsOf(job.db, messageId, userId, emoji)[0] ?? uuidv7();
      const context = reactionContext(conversationId, reactionId, messageId, deviceId);
      const sealed = sealWith(job, key, context, reactionPlaintext(emoji));
      job.db
        .insert(sealedReactions)
        .values({ id: reactionId, conversationId, messageId, userId, sealed, emoji, createdAt: Date.now() })
        .onConflictDoUpdate({ target: sealedReactions.id, set: { sealed } })
        .run();
      noteForRemoval(job.db, messageId, emoji, reactionId);
      const answer = isAnswerReaction(emoji);
      return { type: "reaction.sealed.set", ref, messageId, reactionId, sealed, answer };
    });
  }

  private sealRemoval(
    { reactionIds: noted = [], ...frame }: Frame<"reaction.unset"> & QueuedRemoval,
    conversationId: string,
  ): ClientFrame {
    const { ref, messageId, emoji } = frame;
    const job = this.jobFor(conversationId, NO_KEYS_TO_REACT);
    if (!job) return frame;
    const stored = sealedIdsOf(job.db, messageId, job.session.userId, emoji);
    const reactionIds = [...new Set([...noted, ...stored])].slice(0, MAX_SEALED_UNSET);
    // With none it was made in the clear, and the service knows it.
    return reactionIds.length > 0 ? { type: "reaction.sealed.unset", ref, messageId, reactionIds } : frame;
  }

  /**
   * Older apps can't open sealed reactions, and only the service knows who has one. In a chat that is sealed its
   * word doesn't count: it could ask for every reaction and vote in the clear that way.
   */
  private async reactionsSealable(job: E2eeJob, conversationId: string, plan: DevicePlan): Promise<boolean> {
    if (isSealed(job.db, conversationId)) return true;
    if (plan.sealsReactions === undefined) {
      plan.sealsReactions = await askSealable(job, conversationId);
      job.assertCurrent();
    }
    return plan.sealsReactions;
  }

  private messageOf(messageId: string, goneMessage: string, noKeysMessage: string) {
    const db = this.phone.binding?.db;
    if (!db) throw new E2eeError("no-keys", noKeysMessage);
    const message = db
      .select({ conversationId: messages.conversationId, kind: messages.kind })
      .from(messages)
      .where(eq(messages.id, messageId))
      .get();
    if (!message) throw new TransportError("not_found", goneMessage);
    return message;
  }

  /** Null when the account has no keys and the chat was never sealed: then everything goes in the clear. */
  private jobFor(conversationId: string, noKeysMessage: string): E2eeJob | null {
    const job = this.phone.startJob();
    if (job) return job;
    const db = this.phone.binding?.db;
    // Without a database nobody knows whether the chat is sealed. And an account that has keys waits for them: what
    // it writes now may be the first message of a chat in which everybody has some.
    if (!db || !this.phone.isKeyless() || wereKeysHere(db) || isSealed(db, conversationId)) {
      throw new E2eeError("no-keys", noKeysMessage);
    }
    return null;
  }

  private serialized<Result>(conversationId: string, work: () => Promise<Result>): Promise<Result> {
    const previous = this.queues.get(conversationId) ?? Promise.resolve();
    const turn = previous.then(work, work);
    this.queues.set(conversationId, turn);
    const leave = () => {
      if (this.queues.get(conversationId) === turn) this.queues.delete(conversationId);
    };
    turn.then(leave, leave);
    return turn;
  }
}

function sealWith(
  { db }: E2eeJob,
  key: SenderKeyRow,
  context: MessageContext,
  plaintext: Uint8Array,
): Envelope {
  const { envelope, next } = encryptMessage(nextOwnKey(key), context, plaintext);
  const earlier = key.sealedAt ?? [];
  const now = Math.max(timeInChat(db, key.conversationId), earlier.at(-1) ?? 0);
  // Saved before anything is sent: a position used twice would give both messages away.
  db.update(senderKeys)
    .set({
      nextIteration: next.iteration,
      nextChainKey: toB64(next.chainKey),
      sealedAt: [...earlier, now],
    })
    .where(keyWhere(key.conversationId, key.senderDeviceId, key.keyId))
    .run();
  return envelope;
}

function isChatHere(db: AppDatabase, conversationId: string): boolean {
  const isChat = eq(conversations.id, conversationId);
  return db.select({ id: conversations.id }).from(conversations).where(isChat).get() !== undefined;
}

async function askSealable(job: E2eeJob, conversationId: string): Promise<boolean> {
  try {
    const answer = await job.binding.request({ type: "reactions.sealable", conversationId });
    return answer?.sealable === true;
  } catch (error) {
    // A service that doesn't know the question.
    if (error instanceof TransportError && error.code === "bad_request") return false;
    throw error;
  }
}

/** JSON readers pass over the spaces. */
function reactionPlaintext(emoji: string): Uint8Array {
  const text = utf8(JSON.stringify({ emoji }));
  const padded = new Uint8Array(Math.ceil(text.length / REACTION_BLOCK) * REACTION_BLOCK).fill(0x20);
  padded.set(text);
  return padded;
}
