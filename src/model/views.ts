import { z } from "zod";
import { Me, PublicUser } from "./account";
import { CallState } from "./callState";
import { OpaqueContent } from "./content";
import { ExpireSeconds, GroupPermissions } from "./conversations";
import { ConversationKind, MemberRole, MessageKind, NotifyLevel, WhoCan } from "./enumerations";
import { ItemKeyId, ItemKeyShare, SealedItem } from "./itemKeys";
import { LIMITS } from "./limits";
import { MomentView } from "./moments";
import { PlanView } from "./plans";
import { base64UrlText, IsoDate, text, Uuid } from "./scalars";

// Mind the difference: a nullable member must be there, an optional one may be missing. Mixed up, the
// service's whole snapshot is refused and the app shows nothing.

/** The place of an event in its conversation. The events, and the messages they bring, count 1, 2, 3… */
export const Seq = z.int().min(0);
export type Seq = z.infer<typeof Seq>;

const flag = z.literal(true).optional();

export const MessageView = z.object({
  id: Uuid,
  conversationId: Uuid,
  senderId: Uuid,
  seq: Seq,
  kind: MessageKind,
  content: OpaqueContent,
  /** Listed by the sender when the content is sealed, so that the service can notify. */
  mentions: z.array(Uuid).optional(),
  replyToId: Uuid.nullable(),
  /** The sender's clock. */
  clientTs: IsoDate.nullable(),
  createdAt: IsoDate,
  editedAt: IsoDate.nullable(),
  deletedAt: IsoDate.nullable(),
  expiresAt: IsoDate.nullable().default(null),
});
export type MessageView = z.infer<typeof MessageView>;

export const ReactionEmoji = text(1, LIMITS.MAX_REACTION_CHARS);
export type ReactionEmoji = z.infer<typeof ReactionEmoji>;

export const ReactionView = z.object({
  messageId: Uuid,
  userId: Uuid,
  emoji: ReactionEmoji,
  createdAt: IsoDate,
});
export type ReactionView = z.infer<typeof ReactionView>;

/** The envelope of a sealed message, held to the size of a reaction. */
export const SealedReactionBody = z.object({
  e2ee: z.literal(1),
  /** The sender key, and how far its chain has moved. */
  sk: base64UrlText(1, 64),
  it: z.int().min(0),
  /** The sending device. */
  dv: base64UrlText(1, 64),
  /** Nonce, ciphertext and signature. */
  n: base64UrlText(1, 64),
  c: base64UrlText(1, 1024),
  sg: base64UrlText(1, 128),
});
export type SealedReactionBody = z.infer<typeof SealedReactionBody>;

export const SealedReactionView = z.object({
  id: Uuid,
  messageId: Uuid,
  userId: Uuid,
  sealed: SealedReactionBody,
  createdAt: IsoDate,
});
export type SealedReactionView = z.infer<typeof SealedReactionView>;

export const MemberView = z.object({
  userId: Uuid,
  role: MemberRole,
  joinedAt: IsoDate,
  leftAt: IsoDate.nullable(),
  deliveredSeq: Seq,
  /** Null when the member does not share read receipts. */
  readSeq: Seq.nullable(),
});
export type MemberView = z.infer<typeof MemberView>;

export const PinView = z.object({
  messageId: Uuid,
  pinnedBy: Uuid.nullable(),
  pinnedAt: IsoDate,
});
export type PinView = z.infer<typeof PinView>;

/** A conversation as one user sees it: mute, pin, archive and the like are that user's own. */
export const ConversationView = z.object({
  id: Uuid,
  kind: ConversationKind,
  name: z.string().nullable(),
  avatarBlobId: Uuid.nullable(),
  createdBy: Uuid.nullable(),
  createdAt: IsoDate,
  updatedAt: IsoDate,
  lastSeq: Seq,
  lastMessageAt: IsoDate.nullable(),
  /** Former members too, with `leftAt`. */
  members: z.array(MemberView),
  mutedUntil: IsoDate.nullable(),
  lastMessage: MessageView.nullable(),
  expireSeconds: ExpireSeconds.nullable().default(null),
  pins: z.array(PinView).default([]),
  plans: z.array(PlanView).default([]),
  pinnedAt: IsoDate.nullable().default(null),
  archivedAt: IsoDate.nullable().default(null),
  markedUnread: z.boolean().default(false),
  favoriteAt: IsoDate.nullable().default(null),
  /** Taken off the chat list at this seq; a later message brings it back. 0 means not removed. */
  removedSeq: Seq.optional(),
  e2eeSince: IsoDate.nullable().default(null),
  notifyLevel: NotifyLevel.optional(),
  /** The user emptied the chat up to this seq. */
  clearedSeq: Seq.optional(),
  permissions: GroupPermissions.optional(),
  welcome: z.string().nullable().optional(),
  postMessages: WhoCan.optional(),
  channel: flag,
  community: flag,
  communityId: Uuid.nullable().optional(),
});
export type ConversationView = z.infer<typeof ConversationView>;

export const CommunityGroupView = z.object({
  id: Uuid,
  name: z.string().nullable(),
  avatarBlobId: Uuid.nullable(),
  memberCount: z.int(),
  /** The asking user is in it. */
  member: z.boolean(),
});
export type CommunityGroupView = z.infer<typeof CommunityGroupView>;

export const LocationView = z.object({
  userId: Uuid,
  lat: z.number(),
  lng: z.number(),
  accuracyM: z.number().nullable(),
  heading: z.number().nullable(),
  speedMps: z.number().nullable(),
  /** When the device measured it, and when the service got it. */
  recordedAt: IsoDate,
  receivedAt: IsoDate,
});
export type LocationView = z.infer<typeof LocationView>;

export const SealedLiveShare = z.object({
  keyId: ItemKeyId,
  /** The key sealed for the asking device; null while it has none. */
  key: ItemKeyShare.nullable(),
  position: SealedItem.nullable(),
  positionAt: IsoDate.nullable(),
});
export type SealedLiveShare = z.infer<typeof SealedLiveShare>;

export const LiveShareView = z.object({
  userId: Uuid,
  conversationId: Uuid,
  startedAt: IsoDate,
  /** Null: until the sharer stops. */
  expiresAt: IsoDate.nullable(),
  sealed: SealedLiveShare.optional(),
  deviceId: Uuid.nullable().optional(),
});
export type LiveShareView = z.infer<typeof LiveShareView>;

export const PresenceView = z.object({
  userId: Uuid,
  online: z.boolean(),
  lastSeenAt: IsoDate.nullable(),
  /** Not shown to this user: whatever is known of it is to be forgotten. */
  hidden: flag,
});
export type PresenceView = z.infer<typeof PresenceView>;

/** Everything a device needs after saying hello, before it catches up on events. */
export const Snapshot = z.object({
  me: Me,
  users: z.array(PublicUser),
  conversations: z.array(ConversationView),
  locations: z.array(LocationView),
  calls: z.array(CallState).default([]),
  blockedUserIds: z.array(Uuid).default([]),
  moments: z.array(MomentView).default([]),
  liveShares: z.array(LiveShareView).default([]),
  presence: z.array(PresenceView).default([]),
  serverTime: IsoDate,
});
export type Snapshot = z.infer<typeof Snapshot>;
