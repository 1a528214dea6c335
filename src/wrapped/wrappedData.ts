import { and, asc, eq, isNull, notInArray, sql } from "drizzle-orm";
import { attachmentsOf } from "../db/contentMedia";
import type { AppDatabase } from "../db/handle";
import { given, prepared } from "../db/prepared";
import { messages, reactions } from "../db/schema/chats";
import { isAnswerReaction } from "../model/answerReactions";
import { isJsonObject } from "../model/json";

export interface WrappedMessage {
  id: string;
  senderId: string;
  kind: string;
  /** What was written, for texts only. */
  text: string | null;
  /** The service's time, or the phone's while the message waits. */
  at: number;
  /** For voice notes only. */
  durationMs: number | null;
}

export interface WrappedReaction {
  messageId: string;
  userId: string;
  emoji: string;
}

/** Everything said in a chat since then, oldest first, and every reaction to it. */
export function wrappedData(db: AppDatabase, conversationId: string, since: number) {
  const chat = { conversationId, since };
  const rows: StoredMessage[] = JSON.parse(messagesSince(db).get(chat)?.rows ?? "[]");
  return {
    messages: rows.map(wrappedMessage),
    reactions: reactionsSince(db)
      .all(chat)
      .filter(({ emoji }) => !isAnswerReaction(emoji)),
  };
}

const at = sql<number>`coalesce(${messages.serverTs}, ${messages.clientTs})`;

const isCounted = and(
  eq(messages.conversationId, given("conversationId")),
  isNull(messages.deletedAt),
  eq(messages.hiddenLocally, false),
  notInArray(messages.kind, ["system", "call"]),
  sql`${at} >= ${given("since")}`,
);

/** All rows in one text: to hand over thousands one by one takes longer than to find them. */
const messagesSince = prepared((db) => {
  const { id, senderId, kind, content } = messages;
  // Of other kinds only the number counts.
  const told = sql`case when ${kind} in ('text', 'audio') then ${content} end`;
  const row = sql`json_array(${id}, ${senderId}, ${kind}, ${at}, ${told})`;
  return db
    .select({ rows: sql<string>`json_group_array(${row} order by ${at}, ${id})` })
    .from(messages)
    .where(isCounted)
    .prepare();
});

/** To messages of that time; when they came themselves doesn't matter. */
const reactionsSince = prepared((db) => {
  const { messageId, userId, emoji, createdAt } = reactions;
  return db
    .select({ messageId, userId, emoji })
    .from(messages)
    .innerJoin(reactions, eq(messageId, messages.id))
    .where(isCounted)
    .orderBy(asc(createdAt), asc(messageId), asc(userId), asc(emoji))
    .prepare();
});

type StoredMessage = [id: string, senderId: string, kind: string, at: number, content: string | null];

function wrappedMessage([id, senderId, kind, at, stored]: StoredMessage): WrappedMessage {
  const content = stored === null ? null : messages.content.mapFromDriverValue(stored);
  return {
    ...{ id, senderId, kind, at },
    text: kind === "text" && isJsonObject(content) && typeof content.text === "string" ? content.text : null,
    durationMs: kind === "audio" ? durationOf(content) : null,
  };
}

function durationOf(content: unknown): number | null {
  const durationMs: unknown = attachmentsOf(content)[0]?.durationMs;
  return typeof durationMs === "number" && durationMs >= 0 ? durationMs : null;
}
