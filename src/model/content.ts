import { z } from "zod";
import { RSVP_STATES } from "./answerReactions";
import { CallKind } from "./enumerations";
import { isJsonObject } from "./json";
import { LIMITS } from "./limits";
import { base64UrlText, text, trimmedText, Uuid } from "./scalars";

// Dates inside a content are plain texts: the service never looks at them, and a reader treats one that it
// cannot parse as absent. Flags are absent or true, never false.
const flag = z.literal(true).optional();
const keyText = base64UrlText(1, 64).optional();
const caption = text(0, LIMITS.MAX_TEXT_CHARS).optional();
const latitude = z.number().min(-90).max(90);
const longitude = z.number().min(-180).max(180);

/** One stored file. It is sealed when `key` and `nonce` are there, its thumbnail likewise. */
export const Attachment = z.object({
  blobId: Uuid,
  mime: text(1, 128),
  size: z.int().min(0),
  width: z.int().positive().optional(),
  height: z.int().positive().optional(),
  durationMs: z.int().min(0).optional(),
  thumbBlobId: Uuid.optional(),
  name: text(0, 255).optional(),
  key: keyText,
  nonce: keyText,
  thumbKey: keyText,
  thumbNonce: keyText,
});
export type Attachment = z.infer<typeof Attachment>;

const attachments = z.array(Attachment).length(1);

export const Mention = z.object({
  userId: Uuid,
  name: text(1, LIMITS.MAX_DISPLAY_NAME_CHARS),
});
export type Mention = z.infer<typeof Mention>;

export const LinkPreview = z.object({
  url: text(1, 2048),
  title: text(0, 300).optional(),
  description: text(0, 600).optional(),
  siteName: text(0, 100).optional(),
  image: Attachment.optional(),
});
export type LinkPreview = z.infer<typeof LinkPreview>;

export const SharedContact = z.object({
  userId: Uuid,
  username: text(1, LIMITS.MAX_USERNAME_CHARS),
  displayName: text(1, LIMITS.MAX_DISPLAY_NAME_CHARS),
});
export type SharedContact = z.infer<typeof SharedContact>;

export const TextContent = z.object({
  type: z.literal("text"),
  text: text(1, LIMITS.MAX_TEXT_CHARS),
  mentions: z.array(Mention).max(LIMITS.MAX_MENTIONS).optional(),
  preview: LinkPreview.optional(),
  contact: SharedContact.optional(),
});
export type TextContent = z.infer<typeof TextContent>;

export const ImageContent = z.object({
  type: z.literal("image"),
  attachments: z.array(Attachment).min(1).max(LIMITS.MAX_ATTACHMENTS_PER_MESSAGE),
  caption,
  gif: flag,
});
export type ImageContent = z.infer<typeof ImageContent>;

export const VideoContent = z.object({
  type: z.literal("video"),
  attachments,
  caption,
  /** Recorded in the chat, shown as a circle. */
  round: flag,
});
export type VideoContent = z.infer<typeof VideoContent>;

export const AudioContent = z.object({
  type: z.literal("audio"),
  attachments,
  /** The level bars of a voice message. */
  waveform: z.array(z.number().min(0).max(1)).max(100).optional(),
});
export type AudioContent = z.infer<typeof AudioContent>;

export const LocationContent = z.object({
  type: z.literal("location"),
  lat: latitude,
  lng: longitude,
  label: text(0, 200).optional(),
});
export type LocationContent = z.infer<typeof LocationContent>;

/** The summary of a finished call. Only the service writes it. */
export const CallContent = z.object({
  type: z.literal("call"),
  callId: Uuid,
  kind: CallKind,
  startedBy: Uuid,
  startedAt: z.string(),
  endedAt: z.string(),
  durationMs: z.int().min(0),
  participants: z.array(Uuid),
  missed: z.boolean(),
  busy: z.array(Uuid).optional(),
});
export type CallContent = z.infer<typeof CallContent>;

export const StickerContent = z.object({
  type: z.literal("sticker"),
  pack: text(1, 32),
  sticker: text(1, 64),
  emoji: text(0, 16).optional(),
  /** The picture, when the sticker is the sender's own. */
  attachments: z.array(Attachment).max(1).optional(),
});
export type StickerContent = z.infer<typeof StickerContent>;

const pollOptionId = z.string().regex(/^[a-z0-9]{1,8}$/);

export const PollOption = z.object({
  id: pollOptionId,
  text: trimmedText(1, LIMITS.MAX_POLL_OPTION_CHARS),
});
export type PollOption = z.infer<typeof PollOption>;

export const PollContent = z.object({
  type: z.literal("poll"),
  question: trimmedText(1, LIMITS.MAX_POLL_QUESTION_CHARS),
  options: z.array(PollOption).min(LIMITS.MIN_POLL_OPTIONS).max(LIMITS.MAX_POLL_OPTIONS),
  multiple: z.boolean(),
  closesAt: z.string().optional(),
  anonymous: flag,
  /** The right option of a quiz. */
  answer: pollOptionId.optional(),
});
export type PollContent = z.infer<typeof PollContent>;

export const MeetupContent = z.object({
  type: z.literal("meetup"),
  title: trimmedText(1, LIMITS.MAX_MEETUP_TITLE_CHARS),
  lat: latitude,
  lng: longitude,
  place: text(0, LIMITS.MAX_PLACE_LABEL_CHARS).optional(),
  at: z.string(),
});
export type MeetupContent = z.infer<typeof MeetupContent>;

export const FileContent = z.object({
  type: z.literal("file"),
  attachments: z.array(Attachment.extend({ name: text(1, 255) })).length(1),
  caption,
});
export type FileContent = z.infer<typeof FileContent>;

export const GameKind = z.enum(["dice", "coin", "wheel", "whopays"]);
export type GameKind = z.infer<typeof GameKind>;

export const GameContent = z.object({
  type: z.literal("game"),
  game: GameKind,
  /** What a wheel or a who-pays draw chooses from. */
  options: z.array(trimmedText(1, LIMITS.MAX_GAME_OPTION_CHARS)).max(LIMITS.MAX_GAME_OPTIONS).optional(),
});
export type GameContent = z.infer<typeof GameContent>;

export const CountdownContent = z.object({
  type: z.literal("countdown"),
  title: trimmedText(1, LIMITS.MAX_COUNTDOWN_TITLE_CHARS),
  at: z.string(),
  emoji: text(0, 16).optional(),
});
export type CountdownContent = z.infer<typeof CountdownContent>;

export const ViewOnceMedia = z.enum(["image", "video"]);
export type ViewOnceMedia = z.infer<typeof ViewOnceMedia>;

export const ViewOnceContent = z.object({
  type: z.literal("viewonce"),
  media: ViewOnceMedia,
  attachments,
});
export type ViewOnceContent = z.infer<typeof ViewOnceContent>;

/** A view-once message that nobody opened counts as expired this long after the service received it. */
export const VIEW_ONCE_KEPT_MS = 14 * 24 * 60 * 60 * 1000;

export const CallPlanContent = z.object({
  type: z.literal("callplan"),
  title: trimmedText(1, LIMITS.MAX_CALL_LINK_NAME_CHARS),
  at: z.string(),
  kind: CallKind,
  link: text(0, LIMITS.MAX_CALL_PLAN_LINK_CHARS),
});
export type CallPlanContent = z.infer<typeof CallPlanContent>;

export const MessageContent = z.discriminatedUnion("type", [
  TextContent,
  ImageContent,
  VideoContent,
  AudioContent,
  LocationContent,
  CallContent,
  StickerContent,
  PollContent,
  MeetupContent,
  FileContent,
  GameContent,
  CountdownContent,
  ViewOnceContent,
  CallPlanContent,
]);
export type MessageContent = z.infer<typeof MessageContent>;

/**
 * A content on its way: one of the records above, of this version or a newer one, or a sealed envelope.
 * It passes as it is, so that nothing a newer version wrote gets lost.
 */
export const OpaqueContent = z.custom<Record<string, unknown>>(isJsonObject, "Not an object");
export type OpaqueContent = z.infer<typeof OpaqueContent>;

export const RsvpState = z.enum(RSVP_STATES);
export type RsvpState = z.infer<typeof RsvpState>;
