import { sql } from "drizzle-orm";
import { integer, primaryKey, real, sqliteTable, text } from "drizzle-orm/sqlite-core";
import type { OpaqueContent } from "../../model/content";
import type { GroupPermissions } from "../../model/conversations";
import type { ConversationKind, MemberRole, MessageKind, NotifyLevel } from "../../model/enumerations";
import { json } from "./json";

// These definitions only read and write rows. The tables themselves, with their indexes and triggers, come from
// the migrations; a test compares the two. Times are milliseconds since 1970.

export const users = sqliteTable("users", {
  id: text("id").primaryKey(),
  username: text("username").notNull(),
  displayName: text("display_name").notNull(),
  avatarBlobId: text("avatar_blob_id"),
  locationSharing: integer("location_sharing", { mode: "boolean" }).notNull().default(false),
  createdAt: integer("created_at").notNull(),
  updatedAt: integer("updated_at").notNull(),
  deleted: integer("deleted", { mode: "boolean" }).notNull().default(false),
  blocked: integer("blocked", { mode: "boolean" }).notNull().default(false),
  statusEmoji: text("status_emoji"),
  statusText: text("status_text"),
  statusExpiresAt: integer("status_expires_at"),
  bio: text("bio"),
  city: text("city"),
  birthday: text("birthday"), // MM-DD
  links: json("links", "[]").$type<string[]>().notNull().default([]),
  coverBlobId: text("cover_blob_id"),
});

export const conversations = sqliteTable("conversations", {
  id: text("id").primaryKey(),
  kind: text("kind").$type<ConversationKind>().notNull(),
  name: text("name"),
  avatarBlobId: text("avatar_blob_id"),
  createdBy: text("created_by"),
  createdAt: integer("created_at").notNull(),
  updatedAt: integer("updated_at").notNull(),
  /** The highest event number known to exist. */
  lastSeq: integer("last_seq").notNull().default(0),
  /** Events up to this number were applied without a gap. */
  cursorSeq: integer("cursor_seq").notNull().default(0),
  /** The lowest message number held on this device. */
  oldestSeq: integer("oldest_seq"),
  historyComplete: integer("history_complete", { mode: "boolean" }).notNull().default(false),
  lastMessageAt: integer("last_message_at"),
  /** A past time means not muted. */
  mutedUntil: integer("muted_until"),
  myReadSeq: integer("my_read_seq").notNull().default(0),
  left: integer("left", { mode: "boolean" }).notNull().default(false),
  expireSeconds: integer("expire_seconds"),
  pinnedAt: integer("pinned_at"),
  archivedAt: integer("archived_at"),
  markedUnread: integer("marked_unread", { mode: "boolean" }).notNull().default(false),
  /** From this time on the chat is sealed end to end. */
  e2eeSince: integer("e2ee_since"),
  /** When the chat came to this device, or came back after leaving it. */
  arrivedAt: integer("arrived_at"),
  permissions: json("permissions", "null").$type<GroupPermissions>(),
  /** Counts only while the chat is muted. */
  notifyLevel: text("notify_level").$type<NotifyLevel>(),
  noteToSelf: integer("note_to_self", { mode: "boolean" }).notNull().default(false),
  welcome: text("welcome"),
  postMessages: text("post_messages").$type<"everyone" | "admins">().notNull().default("everyone"),
  channel: integer("channel", { mode: "boolean" }).notNull().default(false),
  community: integer("community", { mode: "boolean" }).notNull().default(false),
  communityId: text("community_id"),
  /** Messages up to this number were cleared and are not stored again. */
  clearedSeq: integer("cleared_seq").notNull().default(0),
  favoriteAt: integer("favorite_at"),
  /** Taken off the chat list at this number, 0 if not; the chat returns with its next message. */
  removedSeq: integer("removed_seq").notNull().default(0),
});

export const conversationMembers = sqliteTable(
  "conversation_members",
  {
    conversationId: text("conversation_id").notNull(),
    userId: text("user_id").notNull(),
    role: text("role").$type<MemberRole>().notNull().default("member"),
    joinedAt: integer("joined_at").notNull(),
    leftAt: integer("left_at"),
    deliveredSeq: integer("delivered_seq").notNull().default(0),
    /** Null for members who don't share read receipts. */
    readSeq: integer("read_seq"),
  },
  (table) => [primaryKey({ columns: [table.conversationId, table.userId] })],
);

/**
 * A message's row is updated in place, never replaced: its search row in `messages_fts` hangs on the `rowid`.
 */
export const messages = sqliteTable("messages", {
  id: text("id").primaryKey(),
  conversationId: text("conversation_id").notNull(),
  senderId: text("sender_id").notNull(),
  /** Null until the service has taken the message. */
  seq: integer("seq"),
  kind: text("kind").$type<MessageKind | "system">().notNull(),
  /** The opened content; the sealed one while `undecryptable`; an empty object once deleted. */
  content: json("content", "{}").$type<OpaqueContent>().notNull(),
  replyToId: text("reply_to_id"),
  clientTs: integer("client_ts").notNull(),
  serverTs: integer("server_ts"),
  editedAt: integer("edited_at"),
  deletedAt: integer("deleted_at"),
  status: text("status").$type<"pending" | "sent" | "failed">().notNull().default("sent"),
  hiddenLocally: integer("hidden_locally", { mode: "boolean" }).notNull().default(false),
  expiresAt: integer("expires_at"),
  starredAt: integer("starred_at"),
  encrypted: integer("encrypted", { mode: "boolean" }).notNull().default(false),
  undecryptable: integer("undecryptable", { mode: "boolean" }).notNull().default(false),
  /** False while the star or the hidden mark still has to reach the key backup. */
  marksBackedUp: integer("marks_backed_up", { mode: "boolean" }).notNull().default(true),
  transcript: text("transcript"),
  /** Of what could not be sent: the chat's last number before it. */
  writtenAfter: integer("written_after"),
  /**
   * Orders a chat, with `clientTs`. What is on its way is newer than all others; what could not be sent stays where
   * it stood when that was known.
   */
  place: real("place")
    .notNull()
    .generatedAlwaysAs(
      sql`coalesce(seq, iif(status = 'failed', written_after + 0.5, null), 9007199254740991)`,
    ),
});

export const messageEdits = sqliteTable("message_edits", {
  id: integer("id").primaryKey({ autoIncrement: true }),
  messageId: text("message_id").notNull(),
  content: json("content", "{}").$type<OpaqueContent>().notNull(),
  editedAt: integer("edited_at"),
  encrypted: integer("encrypted", { mode: "boolean" }).notNull().default(false),
});

export const pins = sqliteTable("pins", {
  messageId: text("message_id").primaryKey(),
  conversationId: text("conversation_id").notNull(),
  pinnedBy: text("pinned_by"),
  pinnedAt: integer("pinned_at").notNull(),
});

/** Also holds poll votes and meetup answers, which begin with a prefix of their own. */
export const reactions = sqliteTable(
  "reactions",
  {
    messageId: text("message_id").notNull(),
    userId: text("user_id").notNull(),
    emoji: text("emoji").notNull(),
    createdAt: integer("created_at").notNull(),
  },
  (table) => [primaryKey({ columns: [table.messageId, table.userId, table.emoji] })],
);

export const viewOnceOpens = sqliteTable(
  "view_once_opens",
  {
    messageId: text("message_id").notNull(),
    userId: text("user_id").notNull(),
    openedAt: integer("opened_at").notNull(),
    /** False while the service doesn't know of it yet. */
    reported: integer("reported", { mode: "boolean" }).notNull().default(true),
  },
  (table) => [primaryKey({ columns: [table.messageId, table.userId] })],
);
