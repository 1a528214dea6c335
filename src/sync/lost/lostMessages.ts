import { and, between, eq, gt, isNull, lt, ne, not } from "drizzle-orm";
import { markAllForBackup } from "../../crypto/keyBackup";
import { oneOf } from "../../db/batches";
import type { AppDatabase, Transaction } from "../../db/handle";
import { given, prepared } from "../../db/prepared";
import { type conversations, messages } from "../../db/schema/chats";
import type { HistoryPage } from "../../foundation/endpoints";
import type { ConversationEvent } from "../../model/events";
import type { SyncAccount } from "../account";
import { dropEarlyReactions } from "../incoming/outdatedReactions";
import { FURTHEST_BACK_MS } from "../plans/lostPlans";
import { msOrNull } from "../times";
import { areScheduledLost, noteLostScheduled } from "./lostScheduled";
import { missBefore, missedHistory } from "./missedHistory";
import { sendAgain } from "./sendAgain";

/**
 * Finds what the service has lost while a chat that started afresh is paged in: own messages that should stand on the
 * page go again. And where the page's numbers stood for other messages before, those below may too, so that they are
 * asked for as well. Call it before the page is stored.
 */
export function findLost(
  tx: Transaction,
  chat: Pick<typeof conversations.$inferSelect, "id" | "cursorSeq" | "oldestSeq">,
  page: HistoryPage,
  account: SyncAccount,
) {
  const missed = missedHistory(tx).find(({ conversationId }) => conversationId === chat.id);
  if (!missed) return;
  const isOfChat = and(
    eq(messages.conversationId, chat.id),
    ne(messages.kind, "system"),
    isNull(messages.deletedAt),
    eq(messages.hiddenLocally, false),
  );
  const upToSeq = chat.oldestSeq === null ? chat.cursorSeq : chat.oldestSeq - 1;
  const [first] = page.messages;
  const { id, seq, serverTs } = messages;
  // One that the service got again has another time, whatever its number.
  const there = new Map(page.messages.map((message) => [message.id, message]));
  const isInPlace = (message: { id: string; seq: number | null; serverTs: number | null }) => {
    const told = there.get(message.id);
    return told?.seq === message.seq && msOrNull(told?.createdAt) === message.serverTs;
  };
  const storedFirst = first && tx.select({ id, seq, serverTs }).from(messages).where(eq(id, first.id)).get();
  // Neither the last message by itself says anything, which the snapshot has just brought, nor one that came since.
  const isFromBefore = page.messages.length > 1 && first !== undefined && first.seq <= missed.downToSeq;
  const isFirstInPlace = storedFirst !== undefined && isInPlace(storedFirst);
  const isFirstAsBefore = isFromBefore && isFirstInPlace;
  // The last page tells of all that is older, too. But what stood below a message that is still in its place was not
  // lost with a state of the service: it keeps nothing that old.
  const fromSeq = page.hasMore || isFirstAsBefore ? (first?.seq ?? 0) : 0;
  const stored = tx
    .select({ id, seq, serverTs })
    .from(messages)
    .where(and(isOfChat, between(seq, fromSeq, upToSeq)))
    .all();
  const isAsBefore = stored.every(isInPlace);
  // It went back, and others have written more since than it had lost. A chat also starts afresh where a phone was off
  // for weeks: then nothing is lost.
  if (!isAsBefore && !areScheduledLost(tx)) noteLosses(tx);
  // Also one that has disappeared here: else the paging would go on until one hasn't.
  if (isFirstInPlace && isAsBefore) return;

  const isThere = oneOf(id, [...there.keys()]);
  // A service that keeps nothing that old would get all that was ever written here, as if it were new.
  const isRecent = gt(messages.clientTs, account.now() - FURTHEST_BACK_MS);
  sendAgain(tx, and(isOfChat, between(seq, fromSeq, upToSeq), not(isThere), isRecent), account);
  // A phone that has nothing older lacks nothing in between.
  const older = tx
    .select({ id })
    .from(messages)
    .where(and(isOfChat, lt(seq, fromSeq)));
  if (older.get()) missBefore(tx, chat.id, fromSeq);
}

/** What a service that went back lacks besides messages. A new phone couldn't open what was sealed with lost keys. */
export function noteLosses(db: AppDatabase) {
  noteLostScheduled(db);
  markAllForBackup(db);
  dropEarlyReactions(db);
}

/**
 * An own message has its number once the service has answered, perhaps long before its event comes: one sent in the
 * background, say. Where something else comes with that number, the service went back meanwhile and has lost it.
 */
export function findReplaced(db: AppDatabase, events: ConversationEvent[], account: SyncAccount) {
  const [{ conversationId, seq: first }, { seq: last }] = [events[0]!, events.at(-1)!];
  const arrived = events.flatMap((event) => (event.type === "message.new" ? event.message : []));
  const since = account.now() - FURTHEST_BACK_MS;
  const own = ownBetween(db).all({ conversationId, first, last, meId: account.meId, since });
  // What came there at the same moment is this message, whatever its id says. It would go again without end.
  const isHere = (message: (typeof own)[number]) =>
    arrived.some(
      ({ id, seq, createdAt }) =>
        id === message.id || (seq === message.seq && msOrNull(createdAt) === message.serverTs),
    );
  const replaced = own.filter((message) => !isHere(message)).map(({ id }) => id);
  if (replaced.length > 0) db.transaction((tx) => sendAgain(tx, oneOf(messages.id, replaced), account));
}

const ownBetween = prepared((db) => {
  const { id, conversationId, senderId, seq, serverTs, clientTs } = messages;
  const isRecent = gt(clientTs, given("since"));
  const isBetween = between(seq, given("first"), given("last"));
  return db
    .select({ id, seq, serverTs })
    .from(messages)
    .where(and(eq(conversationId, given("conversationId")), isBetween, isRecent, eq(senderId, given("meId"))))
    .prepare();
});
