import { and, eq, gt, isNull, lte, max, ne, or, type SQL, sql } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";
import { forgetNotes, note, noted } from "../db/notes";
import { conversations, messages } from "../db/schema/chats";
import { chatReaders, identityKeys, type senderKeys } from "../db/schema/encryption";
import { LIMITS } from "../model/limits";

// Who belongs to a chat, and since when this phone has shown it. What was written before is none of their business,
// whoever says so later. The chat's time never goes back, not even with the phone's clock: words from before somebody
// came would otherwise seem to come after.

type Stay = typeof chatReaders.$inferSelect;

/** What was sealed so shortly before a joining showed here may have reached the chat after it. */
const ON_THE_WAY_MS = 60_000;
const SHARED_HISTORY_MS = LIMITS.SHARED_HISTORY_DAYS * 24 * 60 * 60 * 1000;
/** In `kv`: since when things were sealed without a connection that would tell who joins. */
const SEALED_AWAY = "e2ee.sealedAway";

/** Whoever writes the members of chats calls this right after, in the same transaction. */
export function noteReaders(db: AppDatabase, conversationIds: string[], now: number) {
  const chats = JSON.stringify(conversationIds);
  db.run(sql`
    update chat_readers set until = max(since, ${now}, ${afterWritten(sql`chat_readers.conversation_id`)})
    where until is null and conversation_id in (select value from json_each(${chats})) and not exists (
      select 1 from conversation_members as shown where shown.conversation_id = chat_readers.conversation_id
      and shown.user_id = chat_readers.user_id and left_at is null)`);
  // In a chat that is new to this phone its people are taken as they come. But since when they were there is the
  // service's word: what was written before, on other phones of the account, is not for them.
  const isKnown = sql`exists (
    select 1 from chat_readers as known where known.conversation_id = shown.conversation_id)`;
  db.run(sql`
    insert into chat_readers (conversation_id, user_id, since, told_since)
    select shown.conversation_id, shown.user_id,
      max(${now}, ${afterWritten(sql`shown.conversation_id`)}, coalesce((
        select max(until) + 1 from chat_readers as earlier
        where earlier.conversation_id = shown.conversation_id and earlier.user_id = shown.user_id), 0)),
      iif(${isKnown}, null, ${now})
    from conversation_members as shown
    where left_at is null and conversation_id in (select value from json_each(${chats})) and not exists (
      select 1 from chat_readers as present where present.conversation_id = shown.conversation_id
      and present.user_id = shown.user_id and until is null)`);
}

/** A time in the chat after all that this phone has written there, whether it was sent or still waits. */
function afterWritten(conversationId: ReturnType<typeof sql>) {
  return sql`max(
    coalesce((select max(json_extract(sealed_at, '$[#-1]')) + 1 from sender_keys
      where sender_keys.conversation_id = ${conversationId}), 0),
    coalesce((select max(created_at) + 1 from outbox where outbox.conversation_id = ${conversationId}), 0))`;
}

/**
 * The timeline tells that somebody joined, mostly after a view has shown them. They may ask for what was sealed for
 * the chat without knowing of them, and for the recent past where it was handed over.
 */
export function noteJoining(db: AppDatabase, conversationId: string, userId: string, sharesHistory: boolean) {
  const { since } = chatReaders;
  const recentPast = sql`${since} - ${SHARED_HISTORY_MS}`;
  const awaySince = Number(noted(db, SEALED_AWAY) ?? Number.MAX_SAFE_INTEGER);
  const toldSince = sharesHistory
    ? recentPast
    : sql`max(${recentPast}, min(${since}, ${awaySince}) - ${ON_THE_WAY_MS})`;
  db.update(chatReaders).set({ toldSince }).where(isPresent(conversationId, userId)).run();
}

/** This phone itself tells of somebody whose joining it has missed. That gives them nothing from before. */
export function noteMissedJoining(db: AppDatabase, conversationId: string, userId: string) {
  const toldSince = sql`${chatReaders.since} + 1`;
  db.update(chatReaders).set({ toldSince }).where(isPresent(conversationId, userId)).run();
}

/** Whether the person here has read in the timeline that somebody joined. */
export function isJoiningSeen(db: AppDatabase, conversationId: string, userId: string): boolean {
  const isNotice = and(
    eq(messages.conversationId, conversationId),
    eq(messages.kind, "system"),
    sql`${messages.content} ->> '$.event' = 'member.added'`,
    sql`${messages.content} ->> '$.userId' = ${userId}`,
  );
  const notices = db
    .select({ seq: messages.seq, readSeq: conversations.myReadSeq })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(isNotice)
    .all();
  return notices.length > 0 && notices.every(({ seq, readSeq }) => seq !== null && seq <= readSeq);
}

/** Something is sealed while nobody tells this phone who joins. */
export function noteSealedAway(db: AppDatabase, now: number) {
  if (noted(db, SEALED_AWAY) === null) note(db, SEALED_AWAY, String(now));
}

/** All that was missed is known by now. */
export function forgetSealedAway(db: AppDatabase) {
  forgetNotes(db, SEALED_AWAY);
}

/** The time for what is sealed in the chat now: after all that is known of its people. */
export function timeInChat(db: AppDatabase, conversationId: string, now = Date.now()): number {
  const { since, until, userId } = chatReaders;
  const { firstSeenAt, changedAt } = identityKeys;
  const changes = db
    .select({ came: max(since), left: max(until), keySeen: max(firstSeenAt), keyChanged: max(changedAt) })
    .from(chatReaders)
    .leftJoin(identityKeys, eq(identityKeys.userId, userId))
    .where(isIn(conversationId))
    .get();
  return Math.max(now, ...Object.values(changes ?? {}).map(Number));
}

/** Whom this phone has shown in the chat ever since that time. Who was gone meanwhile may lack what was sealed then. */
export function readersSince(db: AppDatabase, conversationId: string, time: number): Set<string> {
  const { userId, since, until } = chatReaders;
  const areStill = and(isIn(conversationId), isNull(until), lte(since, time));
  const stays = db.select({ userId }).from(chatReaders).where(areStill).all();
  return new Set(stays.map((stay) => stay.userId));
}

/** Whom only a list of members shows: the timeline doesn't tell that they joined. */
export function untoldReaders(db: AppDatabase, conversationId: string, ownUserId: string): string[] {
  return othersIn(db, conversationId, ownUserId, isNull(chatReaders.toldSince));
}

/** Whether somebody came after that time, and no event in the timeline says so. */
export function hasStrangersSince(
  db: AppDatabase,
  conversationId: string,
  ownUserId: string,
  time: number,
): boolean {
  const { since, toldSince } = chatReaders;
  const isWithoutEvent = or(isNull(toldSince), gt(toldSince, since));
  return othersIn(db, conversationId, ownUserId, and(gt(since, time), isWithoutEvent)).length > 0;
}

function othersIn(db: AppDatabase, conversationId: string, ownUserId: string, isWanted?: SQL): string[] {
  const { userId, until } = chatReaders;
  const isOther = and(isIn(conversationId), ne(userId, ownUserId), isNull(until), isWanted);
  const stays = db.select({ userId }).from(chatReaders).where(isOther).all();
  return stays.map((stay) => stay.userId);
}

/**
 * From which position on a person may have an own sender key: all that it sealed from there was sealed while this
 * phone showed them. The next position when that is nothing.
 */
export function firstPositionFor(
  db: AppDatabase,
  key: typeof senderKeys.$inferSelect,
  userId: string,
  isAsked: boolean,
): number {
  const next = key.nextIteration ?? key.baseIteration;
  const times = key.sealedAt ?? [];
  const stays = db
    .select()
    .from(chatReaders)
    .where(and(isIn(key.conversationId), eq(chatReaders.userId, userId)))
    .all()
    .map((stay) => (isAsked ? { ...stay, since: Math.min(stay.since, stay.toldSince ?? stay.since) } : stay));
  let first = next;
  while (first > key.baseIteration) {
    const sealedAt = times.at(first - 1 - next) ?? key.createdAt;
    if (!stays.some((stay) => covers(stay, sealedAt))) break;
    first--;
  }
  return first;
}

function covers({ since, until }: Pick<Stay, "since" | "until">, time: number) {
  return since <= time && (until === null || time < until);
}

function isPresent(conversationId: string, userId: string) {
  return and(isIn(conversationId), eq(chatReaders.userId, userId), isNull(chatReaders.until));
}

function isIn(conversationId: string) {
  return eq(chatReaders.conversationId, conversationId);
}
