import { z } from "zod";
import { PublicUser } from "./account";
import { CallState } from "./callState";
import { CallKeyShare } from "./clientFrames";
import { ErrorCode } from "./enumerations";
import { ConversationEvent } from "./events";
import { ItemKeyShare, SealedItem } from "./itemKeys";
import { MemberKeysView, PendingKeyRequest, PendingShare } from "./keys";
import { MomentView } from "./moments";
import { IsoDate, text, Uuid } from "./scalars";
import { ConversationView, LiveShareView, LocationView, PresenceView, Seq, Snapshot } from "./views";

export const EventsPage = z.object({
  conversationId: Uuid,
  /** In rising `seq`. */
  events: z.array(ConversationEvent),
  hasMore: z.boolean(),
  /** Events can no longer bring the device's copy up to date: start the conversation afresh. */
  resync: z.boolean().optional(),
});
export type EventsPage = z.infer<typeof EventsPage>;

/** How far a member's devices have received and read a conversation. */
export const Receipt = z.object({
  conversationId: Uuid,
  userId: Uuid,
  deliveredSeq: Seq,
  /** Null when the member does not share read receipts. */
  readSeq: Seq.nullable(),
});
export type Receipt = z.infer<typeof Receipt>;

/** For which devices a new moment must be sealed. */
export const MomentAudienceResponse = z.object({
  sealable: z.boolean(),
  /** Users with a device that cannot open a sealed moment yet. */
  waitingFor: z.array(Uuid),
  members: z.array(MemberKeysView),
});
export type MomentAudienceResponse = z.infer<typeof MomentAudienceResponse>;

/** Which viewers' devices still lack the key of one's own sealed moment. */
export const MomentKeysResponse = z.object({
  members: z.array(MemberKeysView),
  /** Devices that hold the key. */
  have: z.array(Uuid),
});
export type MomentKeysResponse = z.infer<typeof MomentKeysResponse>;

const conversationId = Uuid;
const userId = Uuid;
const momentId = Uuid;

/** What the service sends. Run a frame through `compatFrame` first: it may come from a newer service. */
export const ServerFrame = z.discriminatedUnion("type", [
  frame("snapshot", Snapshot.shape),
  frame("events", EventsPage.shape),
  /** Everything missed since the last connection has been sent. */
  frame("sync.done", {}),
  frame("event", { event: ConversationEvent }),
  frame("ok", {
    ref: z.string(),
    seq: Seq.optional(),
    createdAt: IsoDate.optional(),
    messageId: Uuid.optional(),
    sealable: z.boolean().optional(),
  }),
  frame("error", {
    ref: text(0, 64).optional(),
    // A code of a newer service must not cost the whole frame: its request would wait for ever.
    code: ErrorCode.catch("internal"),
    message: z.string(),
  }),
  frame("keys", { shares: z.array(PendingShare) }),
  frame("keys.requested", { requests: z.array(PendingKeyRequest) }),
  frame("receipt", Receipt.shape),
  frame("typing", { conversationId, userId, isTyping: z.boolean() }),
  frame("location", LocationView.shape),
  frame("location.hidden", { userId }),
  frame("live.share", LiveShareView.shape),
  frame("live.unshare", { userId, conversationId }),
  frame("location.sealed", { userId, conversationId, item: SealedItem, receivedAt: IsoDate }),
  frame("live.key", { userId, conversationId, key: ItemKeyShare }),
  /** A member lacks the key of this device's live location. */
  frame("live.keys.wanted", { conversationId }),
  frame("user.updated", { user: PublicUser }),
  frame("presence", { presence: z.array(PresenceView) }),
  /** The whole list. */
  frame("blocks", { userIds: z.array(Uuid) }),
  frame("conversation.updated", { conversation: ConversationView }),
  frame("moment.posted", { moment: MomentView }),
  frame("moment.removed", { momentId, userId }),
  frame("moment.viewed", { momentId, viewerId: Uuid, viewedAt: IsoDate }),
  frame("moment.reacted", {
    momentId,
    userId,
    /** Null: taken back. */
    emoji: z.string().nullable(),
    reactionCount: z.int().min(0),
  }),
  frame("moment.key", { momentId, userId, key: ItemKeyShare }),
  /** A viewer lacks the key of this user's own sealed moment. */
  frame("moment.keys.wanted", { momentId }),
  frame("call.state", CallState.shape),
  frame("call.key", { conversationId, callId: Uuid, shares: z.array(CallKeyShare) }),
  frame("pong", { t: z.number().optional(), serverTime: IsoDate }),
]);
export type ServerFrame = z.infer<typeof ServerFrame>;

function frame<Type extends string, Fields extends z.core.$ZodLooseShape>(type: Type, fields: Fields) {
  return z.object({ type: z.literal(type), ...fields });
}
