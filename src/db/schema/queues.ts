import { integer, sqliteTable, text } from "drizzle-orm/sqlite-core";
import type { OpaqueContent } from "../../model/content";
import type { BlobPurpose, MessageKind } from "../../model/enumerations";
import { json } from "./json";

export type OutboxOp =
  | "message.send"
  | "message.edit"
  | "message.delete"
  | "message.pin"
  | "reaction.set"
  | "reaction.unset"
  | "read"
  | "plan.save"
  | "plan.delete"
  | "expense.save"
  | "expense.delete"
  | "checklist.save"
  | "checklist.delete";

/** What this device did and the service hasn't confirmed yet. */
export const outbox = sqliteTable("outbox", {
  id: text("id").primaryKey(),
  conversationId: text("conversation_id").notNull(),
  op: text("op").$type<OutboxOp>().notNull(),
  payload: json("payload").$type<Record<string, unknown>>().notNull(),
  createdAt: integer("created_at").notNull(),
  attempts: integer("attempts").notNull().default(0),
  /** 0 means due at once. */
  nextAttemptAt: integer("next_attempt_at").notNull().default(0),
  lastError: text("last_error"),
});

/** A file to upload and how. */
export type UploadSpec = {
  uri: string;
  mime: string;
  purpose: BlobPurpose;
  width?: number | null;
  height?: number | null;
  durationMs?: number | null;
  /** Make the video smaller first. */
  compress?: boolean;
  /** That was tried and isn't tried again. */
  compressed?: boolean;
  /** The service keeps the file byte for byte. */
  asIs?: boolean;
  /** A moving sticker or GIF, which gets no thumbnail. */
  animated?: boolean;
  thumb?: UploadThumb | null;
};

export type UploadThumb = { uri: string; mime: string; width: number; height: number };

/** Files that a message of this device waits for; the id stands in the message's content as blob id meanwhile. */
export const pendingUploads = sqliteTable("pending_uploads", {
  id: text("id").primaryKey(),
  messageId: text("message_id").notNull(),
  localUri: text("local_uri").notNull(),
  mime: text("mime").notNull(),
  blobId: text("blob_id"),
  createdAt: integer("created_at").notNull(),
  spec: json("spec").$type<UploadSpec>(),
  attempts: integer("attempts").notNull().default(0),
  nextAttemptAt: integer("next_attempt_at").notNull().default(0),
  lastError: text("last_error"),
});

/** Copies of what the service will send later. */
export const scheduledMessages = sqliteTable("scheduled_messages", {
  id: text("id").primaryKey(),
  conversationId: text("conversation_id").notNull(),
  kind: text("kind").$type<MessageKind>().notNull(),
  content: json("content").$type<OpaqueContent>().notNull(),
  replyToId: text("reply_to_id"),
  sendAt: integer("send_at").notNull(),
  createdAt: integer("created_at").notNull(),
  failedAt: integer("failed_at"),
  failure: text("failure"),
});

/** Written by no part of the app; kept so that older and newer builds can share a file. */
export const mediaCache = sqliteTable("media_cache", {
  blobId: text("blob_id").primaryKey(),
  localUri: text("local_uri").notNull(),
  size: integer("size").notNull(),
  downloadedAt: integer("downloaded_at").notNull(),
});

/** Small values of many owners. Each guards the parsing of its own. */
export const kv = sqliteTable("kv", {
  key: text("key").primaryKey(),
  value: text("value").notNull(),
});
