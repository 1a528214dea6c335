/*
 * Defines the closed sets of words that other schemas of the model are built from, each as a Zod
 * enum with a type of the same name. A value outside its set fails to parse, so adding or removing
 * a word changes what is accepted wherever the enum is used.
 */
import { z } from "zod";

export const Platform = z.enum(["ios", "android", "web"]);
export type Platform = z.infer<typeof Platform>;

export const ConversationKind = z.enum(["direct", "group"]);
export type ConversationKind = z.infer<typeof ConversationKind>;

/**
 * Ordered from most rights to least; the tests of the role rules expect options in this order.
 */
export const MemberRole = z.enum(["owner", "admin", "member"]);
export type MemberRole = z.infer<typeof MemberRole>;

/**
 * "admins" takes in owners as well, as allows shows.
 */
export const WhoCan = z.enum(["everyone", "admins"]);
export type WhoCan = z.infer<typeof WhoCan>;

export const NotifyLevel = z.enum(["all", "mentions", "none"]);
export type NotifyLevel = z.infer<typeof NotifyLevel>;

export const MessageKind = z.enum([
  "text",
  "image",
  "video",
  "audio",
  "location",
  "call",
  "sticker",
  "poll",
  "meetup",
  "file",
  "game",
  "countdown",
  "viewonce",
  "callplan",
]);
export type MessageKind = z.infer<typeof MessageKind>;

export const BlobPurpose = z.enum(["attachment", "thumb", "avatar", "moment", "receipt", "cover", "sticker"]);
export type BlobPurpose = z.infer<typeof BlobPurpose>;

export const CallKind = z.enum(["voice", "video"]);
export type CallKind = z.infer<typeof CallKind>;

export const CallStatus = z.enum(["ringing", "active", "ended"]);
export type CallStatus = z.infer<typeof CallStatus>;

export const ReportReason = z.enum(["spam", "harassment", "inappropriate", "other"]);
export type ReportReason = z.infer<typeof ReportReason>;

/**
 * ServerFrame reads an error code it does not know as "internal", so that word has to stay in the
 * list.
 */
export const ErrorCode = z.enum([
  "bad_request",
  "unauthorized",
  "forbidden",
  "not_found",
  "conflict",
  "rate_limited",
  "payload_too_large",
  "invalid_invite",
  "username_taken",
  "not_configured",
  "upgrade_required",
  "internal",
]);
export type ErrorCode = z.infer<typeof ErrorCode>;
