import { and, eq, gte, isNull, lt, not, or, sql } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { conversations } from "../../db/schema/chats";
import { liveShares, moments } from "../../db/schema/places";
import type { ConversationView, Snapshot } from "../../model/views";
import type { SyncAccount } from "../account";
import { msOr } from "../times";
import { applyConversationViews } from "./applyConversations";
import { applyLiveShares, applyLocations } from "./applyLocations";
import { applyMoments } from "./applyMoments";
import { applyBlocks, applyUsers } from "./applyUsers";

/** `helloAt`: when the "hello" was sent that this answers, by the phone's clock. */
export function applySnapshot(db: AppDatabase, snapshot: Snapshot, account: SyncAccount, helloAt?: number) {
  const { meId } = account;
  const builtAt = msOr(snapshot.serverTime, Number.MAX_SAFE_INTEGER);
  const write = (tx: AppDatabase) => {
    applyUsers(tx, [...snapshot.users, snapshot.me], account.now());
    applyBlocks(tx, snapshot.blockedUserIds);
    applyConversationViews(tx, snapshot.conversations, account);
    lowerLastSeqs(tx, snapshot.conversations);
    markOthersLeft(tx, snapshot, helloAt);
    const aheadMs = account.now() - msOr(snapshot.serverTime, account.now());
    const inTheClear = new Set(
      snapshot.liveShares.filter(({ sealed }) => !sealed).map(({ userId }) => userId),
    );
    const locations = snapshot.locations.filter(({ userId }) => inTheClear.has(userId));
    applyLocations(tx, locations, aheadMs);
    // What was started here while the snapshot was on its way is not in it yet.
    applyMoments(tx, snapshot.moments, and(eq(moments.userId, meId), gte(moments.createdAt, builtAt)));
    applyLiveShares(
      tx,
      snapshot.liveShares,
      aheadMs,
      and(eq(liveShares.userId, meId), gte(liveShares.startedAt, builtAt)),
    );
  };
  account.heldChanges.restoredOnFailure(() => db.transaction(write));
}

/**
 * Single views may be late and never lower it. A snapshot is up to date: where it ends earlier than this phone has
 * heard of, the service went back, and the numbers in between will come again.
 */
function lowerLastSeqs(db: AppDatabase, views: ConversationView[]) {
  const seqs = JSON.stringify(Object.fromEntries(views.map(({ id, lastSeq }) => [id, lastSeq])));
  db.run(sql`
    update conversations set last_seq = max(cursor_seq, value) from json_each(${seqs})
    where conversations.id = key and last_seq > max(cursor_seq, value)`);
}

/** A chat that came after the "hello" is missing for that reason alone. */
function markOthersLeft(
  db: AppDatabase,
  { conversations: listed }: Snapshot,
  helloAt = Number.MAX_SAFE_INTEGER,
) {
  const isListed = oneOf(
    conversations.id,
    listed.map(({ id }) => id),
  );
  const wasHere = or(isNull(conversations.arrivedAt), lt(conversations.arrivedAt, helloAt));
  db.update(conversations)
    .set({ left: true })
    .where(and(eq(conversations.left, false), not(isListed), wasHere))
    .run();
}
