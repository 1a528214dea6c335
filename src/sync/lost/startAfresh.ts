import { and, eq, gt, lte, max, min, ne, not, or, sql } from "drizzle-orm";
import { noteMissedJoining, untoldReaders } from "../../crypto/readers";
import type { AppDatabase, Transaction } from "../../db/handle";
import { conversations, messages } from "../../db/schema/chats";
import type { ConversationView } from "../../model/views";
import type { SyncAccount } from "../account";
import { lowerMarks } from "../incoming/applyConversations";
import { writeNotice } from "../incoming/notices";
import { knownPlans } from "../plans/lostPlans";
import { missPlanList } from "../plans/planLists";
import { missBefore, noteMissed } from "./missedHistory";
import { sendAgain } from "./sendAgain";

/**
 * For a chat of which the service no longer has the missed events, or that went back with it to an older state. The
 * cursor jumps to the newest event, and the history is to be paged in again: what is stored stays until its page comes.
 * `view` is what the service says of the chat now, if it has said anything.
 */
export function startAfresh(
  db: AppDatabase,
  conversationId: string,
  view: ConversationView | undefined,
  account: SyncAccount,
  wentBack = view !== undefined,
) {
  account.heldChanges.forget(conversationId);
  db.transaction((tx) => {
    // Keys that waited at the service for others are lost with its state. Without new ones, these people could read
    // nothing of what follows until this phone answers them.
    account.e2ee.retireOwnKeys(tx, conversationId);
    if (view && wentBack) takeBack(tx, view, account);
    noteMissed(tx, conversationId);
    if (view && wentBack) missChanged(tx, view, account);
    missPlanList(tx, conversationId, knownPlans(tx, conversationId));
    tx.update(conversations)
      .set({ cursorSeq: sql`${conversations.lastSeq}`, oldestSeq: null, historyComplete: false })
      .where(eq(conversations.id, conversationId))
      .run();
    if (view) lowerMarks(tx, view, account);
    tellOfNewcomers(tx, conversationId, account);
  });
}

/**
 * The events that would have told who joined are gone. That is the service's word alone, so nothing from before goes to
 * these people. In an older state, some are there again who had left or were removed: they read what is written now.
 */
function tellOfNewcomers(tx: Transaction, conversationId: string, { meId, now }: SyncAccount) {
  const isChat = eq(conversations.id, conversationId);
  const seq = tx.select({ seq: conversations.lastSeq }).from(conversations).where(isChat).get()?.seq ?? 0;
  for (const userId of untoldReaders(tx, conversationId, meId)) {
    const createdAt = new Date(now()).toISOString();
    const event = { type: "member.added" as const, conversationId, seq, actorId: null, userId, createdAt };
    // The last of those events may have left a notice under the usual id.
    writeNotice(tx, event, now(), `sys-${conversationId}-${seq}-${userId}`);
    noteMissedJoining(tx, conversationId, userId);
  }
}

/**
 * What the person here has deleted or corrected since that state stands there as it was, for whoever was away to read.
 * Its page of history puts that right, however old the message is.
 */
function missChanged(tx: Transaction, { id, lastSeq }: ConversationView, { meId }: SyncAccount) {
  // Notices can have outlived their events.
  const isWritten = ne(messages.kind, "system");
  const isThere = and(eq(messages.conversationId, id), lte(messages.seq, lastSeq), isWritten);
  const last = tx
    .select({ at: max(messages.serverTs) })
    .from(messages)
    .where(isThere)
    .get();
  const since = last?.at ?? 0;
  const isOwn = eq(messages.senderId, meId);
  const isChanged = or(gt(messages.deletedAt, since), gt(messages.editedAt, since));
  const first = tx
    .select({ seq: min(messages.seq) })
    .from(messages)
    .where(and(isThere, isOwn, isChanged))
    .get();
  if (first?.seq) missBefore(tx, id, first.seq);
}

/** The numbers after the service's last one will come again, for other events. */
function takeBack(tx: Transaction, { id, lastSeq }: ConversationView, account: SyncAccount) {
  tx.update(conversations).set({ lastSeq }).where(eq(conversations.id, id)).run();
  const isLost = and(eq(messages.conversationId, id), gt(messages.seq, lastSeq));
  const isNotice = and(isLost, eq(messages.kind, "system"));
  const tellsOfJoining = sql`${messages.content} ->> '$.event' is 'member.added'`;
  // The next events get the same numbers, and with them the same ids for their notices.
  tx.delete(messages)
    .where(and(isNotice, not(tellsOfJoining)))
    .run();
  // That somebody joined stays told, in these words and behind all that was written before. They keep what they got by
  // it, and the service could wipe out the only trace.
  tx.run(sql`
    update or replace messages set id = ${`sys-${id}-`} || seq || content
    where ${isNotice} and ${tellsOfJoining}`);
  sendAgain(tx, isLost, account);
}
