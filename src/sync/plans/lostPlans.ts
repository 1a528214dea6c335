import { and, desc, eq, isNotNull, lte, ne } from "drizzle-orm";
import { chatRights } from "../../db/chatRights";
import { getConversation } from "../../db/conversationQueries";
import type { AppDatabase } from "../../db/handle";
import { conversations, messages } from "../../db/schema/chats";
import { planExpenses, planItems, plans } from "../../db/schema/places";
import { allows } from "../../model/conversations";
import type { PlansResponse } from "../../model/plans";
import type { SyncAccount } from "../account";
import type { SyncDependencies } from "../dependencies";
import { msOr } from "../times";
import { ownEdits, saveAgain, storedRow } from "./ownPlanEdits";
import { payAgain } from "./planCurrencies";
import type { PlanRow, PlanSave, TABLES } from "./planRecords";

type PlanTable = (typeof TABLES)[PlanSave];

/** No service should go back further. */
export const FURTHEST_BACK_MS = 30 * 24 * 60 * 60 * 1000;

/** What was known of a chat when its events stopped telling all. */
export interface KnownThen {
  /** When the newest expense or item was made. */
  newestEntryAt: number;
  message?: { id: string; seq: number; at: number };
}

/**
 * For a chat that starts afresh, since the service may have gone back to an older state. What this person has entered in
 * its plans, and the plans themselves, go there again where `write` finds them missing: else people owe what they have
 * paid. Nothing is ever said over what the service has. What is older than something that it has kept was not lost but
 * deleted.
 */
export function keepLostPlans(
  db: AppDatabase,
  conversationId: string,
  { meId, now }: Pick<SyncAccount, "meId" | "now">,
  write: (tx: AppDatabase) => void,
  newestKeptAt: number,
) {
  db.transaction((tx) => {
    const isOfChat = (table: PlanTable) => eq(table.conversationId, conversationId);
    const known = tx.select().from(plans).where(isOfChat(plans)).all();
    const paid = tx.select().from(planExpenses).where(isOfChat(planExpenses)).all();
    const noted = tx.select().from(planItems).where(isOfChat(planItems)).all();
    write(tx);

    const since = Math.max(now() - FURTHEST_BACK_MS, newestKeptAt);
    const isLost = (save: PlanSave, { id, createdAt }: PlanRow) =>
      createdAt > since && !storedRow(tx, save, id);

    for (const plan of known) {
      if (isLost("plan.save", plan) && mayPost(tx, plan.conversationId, meId)) {
        saveAgain(tx, "plan.save", plan);
      }
    }
    const planOf = ({ planId }: { planId: string }) =>
      known.find(({ id }) => id === planId && storedRow(tx, "plan.save", id));
    for (const expense of paid) {
      const plan = planOf(expense);
      const isMine = expense.createdBy === meId;
      if (plan && isMine && isLost("expense.save", expense)) payAgain(tx, plan, expense);
    }
    for (const item of noted) {
      const isMine = item.createdBy === meId;
      if (planOf(item) && isMine && isLost("checklist.save", item)) {
        saveAgain(tx, "checklist.save", item);
      }
    }
  });
}

/** Call it before the chat's cursor moves. */
export function knownPlans(db: AppDatabase, conversationId: string): KnownThen {
  const own = ownEdits(db);
  const entries = [planExpenses, planItems].flatMap((table) => {
    const { id, createdAt } = table;
    return db.select({ id, createdAt }).from(table).where(eq(table.conversationId, conversationId)).all();
  });
  const told = entries.filter(({ id }) => !own.has(id)).map(({ createdAt }) => createdAt);
  return { newestEntryAt: Math.max(0, ...told), message: newestMessage(db, conversationId) };
}

/** How new the newest of that is which the service still has. Whatever is older and missing there was deleted. */
export async function newestKeptAt(
  conversationId: string,
  { newestEntryAt, message }: KnownThen,
  { expenses, items }: PlansResponse,
  fetchHistory: SyncDependencies["fetchHistory"],
): Promise<number> {
  // Later entries may be what others have just told it again. They say nothing of what is older.
  const times = [...expenses, ...items].map(({ createdAt }) => msOr(createdAt));
  const entryAt = Math.max(0, ...times.filter((at) => at <= newestEntryAt));
  if (!message) return entryAt;
  const page = await fetchHistory(conversationId, message.seq + 1, 1);
  // Sent again after it was lost, it has another time.
  const isKept = page.messages.some(
    ({ id, createdAt }) => id === message.id && msOr(createdAt) === message.at,
  );
  return isKept ? Math.max(entryAt, message.at) : entryAt;
}

function newestMessage(db: AppDatabase, conversationId: string): KnownThen["message"] {
  const { id, seq, serverTs, kind } = messages;
  const isTold = and(isNotNull(serverTs), ne(kind, "system"), lte(seq, conversations.cursorSeq));
  const newest = db
    .select({ id, seq, at: serverTs })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(and(eq(messages.conversationId, conversationId), isTold))
    .orderBy(desc(seq))
    .get();
  return newest as KnownThen["message"];
}

/** All who follow a channel know its plans, and the service would take them from none. */
function mayPost(db: AppDatabase, conversationId: string, meId: string): boolean {
  const chat = getConversation(db, conversationId);
  return chat !== undefined && allows(chat.postMessages, chatRights(db, conversationId, meId).role);
}
