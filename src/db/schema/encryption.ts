import { integer, primaryKey, sqliteTable, text } from "drizzle-orm/sqlite-core";
import type { ItemKeyShare, SealedItem } from "../../model/itemKeys";
import type { MomentBackground, MomentKind } from "../../model/moments";
import type { SealedReactionBody } from "../../model/views";
import { conversations } from "./chats";
import { json } from "./json";
import { moments } from "./places";

// Keys and other bytes are stored as unpadded Base64url text.

export const senderKeys = sqliteTable(
  "sender_keys",
  {
    conversationId: text("conversation_id").notNull(),
    senderDeviceId: text("sender_device_id").notNull(),
    keyId: text("key_id").notNull(),
    senderUserId: text("sender_user_id").notNull(),
    /** The earliest position held: what was sealed before it can't be opened. */
    baseIteration: integer("base_iteration").notNull(),
    baseChainKey: text("base_chain_key").notNull(),
    signingPublic: text("signing_public").notNull(),
    /** Only chains of this device have it. */
    signingSecret: text("signing_secret"),
    /** Own chains: who was in the chat when the chain began. */
    members: json("members").$type<string[]>(),
    nextIteration: integer("next_iteration"),
    nextChainKey: text("next_chain_key"),
    retiredAt: integer("retired_at"),
    createdAt: integer("created_at").notNull(),
    backedUp: integer("backed_up", { mode: "boolean" }).notNull().default(false),
    /** Own chains: when each position sealed something. One from before this was kept lacks its first ones. */
    sealedAt: json("sealed_at").$type<number[]>(),
  },
  (table) => [primaryKey({ columns: [table.conversationId, table.senderDeviceId, table.keyId] })],
);

/** To which devices keys were sent. */
export const senderKeyShares = sqliteTable(
  "sender_key_shares",
  {
    keyId: text("key_id").notNull(),
    deviceId: text("device_id").notNull(),
    /** False while no answer came: the device may have the key, or need it again. */
    confirmed: integer("confirmed", { mode: "boolean" }).notNull().default(true),
  },
  (table) => [primaryKey({ columns: [table.keyId, table.deviceId] })],
);

/** One row for each stay of a person in a chat. Written by `crypto/readers.ts` alone. */
export const chatReaders = sqliteTable(
  "chat_readers",
  {
    conversationId: text("conversation_id").notNull(),
    userId: text("user_id").notNull(),
    /** From then on, by its own clock, this phone has shown the person in the chat. */
    since: integer("since").notNull(),
    until: integer("until"),
    /**
     * The timeline told of the joining, or they were the chat's first people here: what was sealed since then is
     * theirs once they ask for it. Later than `since` where the event was lost, and only this phone tells.
     */
    toldSince: integer("told_since"),
  },
  (table) => [primaryKey({ columns: [table.conversationId, table.userId, table.since] })],
);

export const identityKeys = sqliteTable("identity_keys", {
  userId: text("user_id").primaryKey(),
  identityKey: text("identity_key").notNull(),
  firstSeenAt: integer("first_seen_at").notNull(),
  changedAt: integer("changed_at"),
  verifiedAt: integer("verified_at"),
  /** When the person here last took note of a change. */
  noticedAt: integer("noticed_at"),
});

export const sealedReactions = sqliteTable("sealed_reactions", {
  id: text("id").primaryKey(),
  conversationId: text("conversation_id").notNull(),
  messageId: text("message_id").notNull(),
  userId: text("user_id").notNull(),
  sealed: json("sealed").$type<SealedReactionBody>().notNull(),
  /** Null until the reaction could be opened. */
  emoji: text("emoji"),
  createdAt: integer("created_at").notNull(),
});

/** Marks from the key backup whose messages haven't arrived on this device. */
export const restoredMarks = sqliteTable("restored_marks", {
  messageId: text("message_id").primaryKey(),
  starredAt: integer("starred_at"),
  hidden: integer("hidden", { mode: "boolean" }).notNull().default(false),
});

/** What a sealed moment holds. */
export type SealedMomentContent = {
  kind: MomentKind;
  caption: string | null;
  text: string | null;
  background: MomentBackground | null;
  width: number | null;
  height: number | null;
  file: { key: string; nonce: string; mime: string } | null;
};

export const momentSeals = sqliteTable("moment_seals", {
  momentId: text("moment_id")
    .primaryKey()
    .references(() => moments.id, { onDelete: "cascade" }),
  userId: text("user_id").notNull(),
  item: json("item").$type<SealedItem>().notNull(),
  keyShare: json("key_share").$type<ItemKeyShare>(),
  identityKey: text("identity_key"),
  key: text("key"),
  signingPublic: text("signing_public"),
  content: json("content").$type<SealedMomentContent>(),
  /** For whom this device sealed it: nobody else ever gets its key. */
  readers: json("readers").$type<string[]>(),
});

/** Of what others share. */
export const liveKeys = sqliteTable(
  "live_keys",
  {
    userId: text("user_id").notNull(),
    conversationId: text("conversation_id")
      .notNull()
      .references(() => conversations.id, { onDelete: "cascade" }),
    keyId: text("key_id").notNull(),
    key: text("key").notNull(),
    signingPublic: text("signing_public").notNull(),
    createdAt: integer("created_at").notNull(),
  },
  (table) => [primaryKey({ columns: [table.userId, table.conversationId, table.keyId] })],
);
