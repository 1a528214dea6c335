/*
 * Holds the numeric bounds and the closed sets of words that the other schemas and checks build
 * on. The numbers are plain constants that do nothing until a caller applies them, as the content
 * check and the key share schemas do. The sets are zod schemas, so the same list checks values at
 * run time and yields the type for the compiler.
 */
import { z } from "zod";

/**
 * Sizes count in steps of 1024, not 1000: 16 * KIB is 16,384 bytes. The tests of the content
 * limits spell out the resulting numbers, so a change here has to be made there too.
 */
const KIB = 1024;
const MIB = 1024 * KIB;
const MINUTE_MS = 60_000;
/**
 * Durations built on this are in milliseconds: 24 * HOUR_MS is 86,400,000. Limits whose names end
 * in SEC, SECONDS, MINUTES or DAYS need converting before they are compared with these.
 */
const HOUR_MS = 60 * MINUTE_MS;

/** Read by the app and by the service: what one lets through, the other must take. */
export const LIMITS = {
  // Messages. Texts are counted in UTF-16 units, contents in UTF-8 bytes of their JSON text.
  MAX_CONTENT_BYTES: 16 * KIB,
  MAX_ENCRYPTED_CONTENT_BYTES: 32 * KIB,
  MAX_TEXT_CHARS: 4000,
  MAX_BLOB_BYTES: 100 * MIB,
  MAX_IMAGE_BYTES: 30 * MIB,
  MAX_ATTACHMENTS_PER_MESSAGE: 20,
  MAX_ATTACHMENT_IDS_PER_MESSAGE: 42,
  MAX_MENTIONS: 50,
  MAX_PINNED_MESSAGES: 10,
  EDIT_WINDOW_MS: 24 * HOUR_MS,
  POLL_EDIT_WINDOW_MS: 15 * MINUTE_MS,
  MAX_REACTION_CHARS: 32,

  // Accounts, profiles and devices
  MIN_USERNAME_CHARS: 3,
  MAX_USERNAME_CHARS: 32,
  MIN_PASSWORD_CHARS: 8,
  MAX_PASSWORD_CHARS: 128,
  MAX_DISPLAY_NAME_CHARS: 64,
  MAX_STATUS_TEXT_CHARS: 80,
  MAX_BIO_CHARS: 160,
  MAX_CITY_CHARS: 60,
  MAX_PROFILE_LINKS: 3,
  MAX_PROFILE_LINK_CHARS: 200,
  MAX_LOCKED_CHATS: 500,
  MAX_OPEN_INVITES: 10,
  APP_INVITE_DAYS: 7,
  MAX_INVITE_NOTE_CHARS: 60,

  // Chats and groups
  MAX_GROUP_NAME_CHARS: 64,
  MAX_GROUP_MEMBERS: 100,
  MAX_WELCOME_CHARS: 1000,
  MAX_PINNED_CHATS: 5,
  SHARED_HISTORY_MESSAGES: 100,
  SHARED_HISTORY_DAYS: 14,

  // Sync and transport
  SYNC_PAGE_SIZE: 200,
  HISTORY_PAGE_SIZE: 100,
  MAX_WS_FRAME_BYTES: 64 * KIB,
  WS_FRAMES_PER_SECOND: 30,

  // Calls and call links
  CALL_RING_TIMEOUT_MS: 45_000,
  CALL_TOKEN_TTL_SEC: 600,
  MAX_CALL_PARTICIPANTS: 50,
  MAX_CALL_LINK_NAME_CHARS: 60,
  MAX_CALL_LINK_SEALED_NAME_CHARS: 400,
  MAX_CALL_LINKS: 50,
  MAX_CALL_PLAN_LINK_CHARS: 120,
  CALL_LINK_IDLE_DAYS: 90,

  // Keys and encryption
  MAX_KEY_SHARES: 500,
  MAX_KEY_REQUESTS: 100,

  // Reports and crash reports
  MAX_REPORT_NOTE_CHARS: 500,
  MAX_REPORT_EXCERPT_CHARS: 2000,
  MAX_CRASH_MESSAGE_CHARS: 1000,
  MAX_CRASH_STACK_CHARS: 16_000,
  MAX_CRASH_REPORTS_PER_REQUEST: 10,

  // Moments
  MOMENT_TTL_MS: 24 * HOUR_MS,
  MAX_MOMENT_CAPTION_CHARS: 200,
  MAX_MOMENT_TEXT_CHARS: 200,
  MAX_ACTIVE_MOMENTS: 30,
  MAX_CLOSE_FRIENDS: 300,

  // Live location
  MAX_LIVE_SHARE_MINUTES: 1440,
  MAX_LOCATION_BATCH: 20,

  // Plans and expenses
  MAX_PLANS_PER_CONVERSATION: 50,
  MAX_PLAN_TITLE_CHARS: 60,
  MAX_EXPENSES_PER_PLAN: 2000,
  MAX_EXPENSE_TITLE_CHARS: 80,
  MAX_EXPENSE_MINOR: 10_000_000_000,
  MAX_CHECKLIST_ITEMS_PER_PLAN: 300,
  MAX_CHECKLIST_TEXT_CHARS: 200,

  // Polls, meetups, games and countdowns
  MAX_POLL_QUESTION_CHARS: 200,
  MAX_POLL_OPTION_CHARS: 80,
  MIN_POLL_OPTIONS: 2,
  MAX_POLL_OPTIONS: 10,
  MAX_MEETUP_TITLE_CHARS: 80,
  MAX_PLACE_LABEL_CHARS: 200,
  MAX_GAME_OPTIONS: 12,
  MAX_GAME_OPTION_CHARS: 60,
  MAX_COUNTDOWN_TITLE_CHARS: 80,

  // Scheduled messages
  MAX_SCHEDULED_PER_USER: 100,
  MAX_SCHEDULE_AHEAD_DAYS: 365,
  MIN_SCHEDULE_AHEAD_SECONDS: 10,

  // GIFs and stickers
  GIF_PAGE_SIZE: 24,
  MAX_GIF_QUERY_CHARS: 50,
  MAX_GIF_OFFSET: 499,
  MAX_GIF_BYTES: 10 * MIB,
  MAX_MY_STICKERS: 500,
  MAX_STICKER_BLOB_BYTES: 2 * MIB,
} as const;

/** The lifetimes that disappearing messages may have: 30 s, 5 min, 1 h, 8 h, 1 day, 1 week. */
export const EXPIRE_SECONDS = [30, 300, 3600, 28_800, 86_400, 604_800] as const;

/**
 * In minutes, unlike the lifetimes above, which are in seconds. The longest, 480, stays below
 * MAX_LIVE_SHARE_MINUTES.
 */
export const LIVE_SHARE_MINUTES = [15, 60, 480] as const;

/**
 * Checks characters only: "ab" passes although it is shorter than MIN_USERNAME_CHARS, so the
 * length needs its own check. Capitals fail, so a typed name has to be lowercased first.
 */
export const USERNAME_RE = /^[a-z0-9_]+$/;

/**
 * Schema and type share one name here and below: an import gives both, and the type follows the
 * list when it changes.
 */
export const Platform = z.enum(["ios", "android", "web"]);
export type Platform = z.infer<typeof Platform>;

export const ConversationKind = z.enum(["direct", "group"]);
export type ConversationKind = z.infer<typeof ConversationKind>;

/**
 * The order carries no rank for the schema, so code that compares roles has to name them.
 */
export const MemberRole = z.enum(["owner", "admin", "member"]);
export type MemberRole = z.infer<typeof MemberRole>;

export const WhoCan = z.enum(["everyone", "admins"]);
export type WhoCan = z.infer<typeof WhoCan>;

export const NotifyLevel = z.enum(["all", "mentions", "none"]);
export type NotifyLevel = z.infer<typeof NotifyLevel>;

/**
 * Parsing refuses a kind that is not listed, so a new one has to be added here before a reader can
 * accept it.
 */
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

/**
 * "sticker" is also a message kind, so the compiler does not notice when that word is passed from
 * one set to the other.
 */
export const BlobPurpose = z.enum(["attachment", "thumb", "avatar", "moment", "receipt", "cover", "sticker"]);
export type BlobPurpose = z.infer<typeof BlobPurpose>;

export const CallKind = z.enum(["voice", "video"]);
export type CallKind = z.infer<typeof CallKind>;

/**
 * Tells which words are valid, not which may follow which: the schema takes "ringing" even for a
 * call that has ended.
 */
export const CallStatus = z.enum(["ringing", "active", "ended"]);
export type CallStatus = z.infer<typeof CallStatus>;

export const ReportReason = z.enum(["spam", "harassment", "inappropriate", "other"]);
export type ReportReason = z.infer<typeof ReportReason>;

/**
 * A reader that parses with this list rejects an unknown code, so readers need a new code before
 * anything sends it.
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
