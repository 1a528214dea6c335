import { integer, primaryKey, real, sqliteTable, text } from "drizzle-orm/sqlite-core";
import type { MomentAudience, MomentKind } from "../../model/moments";
import type { ExpenseKind, ExpensePart, SplitMode } from "../../model/plans";
import { json } from "./json";

export const moments = sqliteTable("moments", {
  id: text("id").primaryKey(),
  userId: text("user_id").notNull(),
  kind: text("kind").$type<MomentKind>().notNull().default("photo"),
  blobId: text("blob_id"),
  thumbBlobId: text("thumb_blob_id"),
  width: integer("width"),
  height: integer("height"),
  caption: text("caption"),
  text: text("text"),
  background: text("background"),
  audience: text("audience").$type<MomentAudience>().notNull().default("everyone"),
  createdAt: integer("created_at").notNull(),
  expiresAt: integer("expires_at").notNull(),
  /** Never goes back to false. */
  viewed: integer("viewed", { mode: "boolean" }).notNull().default(false),
  /** The counts are known for own moments only. */
  viewCount: integer("view_count"),
  myReaction: text("my_reaction"),
  reactionCount: integer("reaction_count"),
});

export const friendLocations = sqliteTable("friend_locations", {
  userId: text("user_id").primaryKey(),
  lat: real("lat").notNull(),
  lng: real("lng").notNull(),
  accuracyM: real("accuracy_m"),
  heading: real("heading"),
  speedMps: real("speed_mps"),
  recordedAt: integer("recorded_at").notNull(),
  receivedAt: integer("received_at").notNull(),
});

export const liveShares = sqliteTable(
  "live_shares",
  {
    userId: text("user_id").notNull(),
    conversationId: text("conversation_id").notNull(),
    startedAt: integer("started_at").notNull(),
    /** Null for a share that runs until it is stopped. */
    expiresAt: integer("expires_at"),
    deviceId: text("device_id"),
  },
  (table) => [primaryKey({ columns: [table.userId, table.conversationId] })],
);

/**
 * What the person wants of each share that this device began or was told to end, and the key in use. It decides what
 * leaves the device: what the service says can end a share, and never begin or lengthen one.
 */
export const ownShares = sqliteTable("own_shares", {
  conversationId: text("conversation_id").primaryKey(),
  userId: text("user_id").notNull(),
  deviceId: text("device_id"),
  /** By this phone's clock. Null until it is stopped, 0 once it was. */
  until: integer("until"),
  /** Whether the service is known to have it like this. */
  isSettled: integer("is_settled", { mode: "boolean" }).notNull(),
  /** Which of the service's shares this is about, by its `startedAt`. */
  startedAt: integer("started_at"),
  /** Whether the person began it in the clear. A chat that has become sealed since needs a key all the same. */
  isPlain: integer("is_plain", { mode: "boolean" }).notNull().default(false),
  key: json("key").$type<LiveKey>(),
});

export interface LiveKey {
  madeAt: number;
  /** Who belonged to the chat then. */
  people: string[];
  /** Who got it. */
  devices: string[];
  keyId: string;
  key: string;
  signingPublic: string;
  signingSecret: string;
}

// Days of the calendar are texts: YYYY-MM-DD.

export const plans = sqliteTable("plans", {
  id: text("id").primaryKey(),
  conversationId: text("conversation_id").notNull(),
  createdBy: text("created_by"),
  title: text("title").notNull(),
  emoji: text("emoji"),
  cover: text("cover"),
  startsOn: text("starts_on"),
  endsOn: text("ends_on"),
  currency: text("currency").notNull(),
  createdAt: integer("created_at").notNull(),
  updatedAt: integer("updated_at").notNull(),
});

export const planExpenses = sqliteTable("plan_expenses", {
  id: text("id").primaryKey(),
  planId: text("plan_id").notNull(),
  conversationId: text("conversation_id").notNull(),
  kind: text("kind").$type<ExpenseKind>().notNull(),
  title: text("title").notNull(),
  amountMinor: integer("amount_minor").notNull(),
  paidBy: text("paid_by").notNull(),
  splitMode: text("split_mode").$type<SplitMode>().notNull(),
  parts: json("parts").$type<ExpensePart[]>().notNull(),
  category: text("category"),
  spentOn: text("spent_on").notNull(),
  receiptBlobId: text("receipt_blob_id"),
  createdBy: text("created_by"),
  createdAt: integer("created_at").notNull(),
  updatedAt: integer("updated_at").notNull(),
});

export const planItems = sqliteTable("plan_items", {
  id: text("id").primaryKey(),
  planId: text("plan_id").notNull(),
  conversationId: text("conversation_id").notNull(),
  text: text("text").notNull(),
  assigneeId: text("assignee_id"),
  doneBy: text("done_by"),
  doneAt: integer("done_at"),
  /** A fraction lets an item go between two others. */
  position: real("position").notNull(),
  createdBy: text("created_by"),
  createdAt: integer("created_at").notNull(),
  updatedAt: integer("updated_at").notNull(),
});
