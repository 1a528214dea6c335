import { like, lt, sql } from "drizzle-orm";
import { oneOf } from "../db/batches";
import { chatRights } from "../db/chatRights";
import { getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { kv } from "../db/schema/queues";
import { allows } from "../model/conversations";
import type { ConversationEvent } from "../model/events";
import { uuidv7 } from "../model/ids";
import { enqueueOp } from "./enqueueOp";
import { beforeAll, type PlanRow, type PlanSave, saveAgain, storedRow, TABLES } from "./ownPlanEdits";
import { msOr } from "./times";

interface Deletion {
  conversationId: string;
  save: PlanSave;
  id: string;
  /** By the service's time. */
  at: number;
}

/** The service needs a plan before what is in it. */
const SAVES = ["plan.save", "expense.save", "checklist.save"] as const;
const DELETE = {
  "plan.save": { op: "plan.delete", key: "planId" },
  "expense.save": { op: "expense.delete", key: "expenseId" },
  "checklist.save": { op: "checklist.delete", key: "itemId" },
} as const;
const DELETED = "planDeleted:";
/** No service should go back further. */
export const FURTHEST_BACK_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * For chats in which the service went back to an older state: what was entered, corrected or deleted in their plans since
 * is known to the phones alone. Each tells it again, not only its author's, which may be away: without it, people owe
 * what they have paid.
 */
export function keepLostPlans(
  db: AppDatabase,
  wentBackIds: string[],
  meId: string,
  write: (tx: AppDatabase) => void,
) {
  if (wentBackIds.length === 0) return write(db);
  db.transaction((tx) => {
    const known = SAVES.flatMap((save) => {
      const { conversationId } = TABLES[save];
      const rows: PlanRow[] = tx.select().from(TABLES[save]).where(oneOf(conversationId, wentBackIds)).all();
      return rows.map((row) => ({ save, row }));
    });
    write(tx);
    // From those who have left or only follow a channel, the service would take none of it. Somebody who left since is in
    // the chat again.
    const conversationIds = wentBackIds.filter((id) => {
      const chat = getConversation(tx, id);
      return chat && !chat.left && allows(chat.postMessages, chatRights(tx, id, meId).role);
    });
    const beforeAt = beforeAll(tx);
    for (const { save, row } of known) {
      if (!conversationIds.includes(row.conversationId)) continue;
      const told = storedRow(tx, save, row.id);
      if (!told || told.updatedAt < row.updatedAt) saveAgain(tx, save, row, beforeAt);
    }
    const knownIds = new Set(known.map(({ row }) => row.id));
    for (const { conversationId, save, id, at } of deletions(tx)) {
      const told = storedRow(tx, save, id);
      if (!told || told.updatedAt >= at || knownIds.has(id) || !conversationIds.includes(conversationId))
        continue;
      const { op, key } = DELETE[save];
      enqueueOp(tx, { id: uuidv7(), conversationId, op, payload: { [key]: id }, now: Date.now() });
    }
  });
}

/** Nothing else here would tell it from something new when the service has it again. */
export function noteDeletion(
  db: AppDatabase,
  save: PlanSave,
  id: string,
  { conversationId, createdAt }: Pick<ConversationEvent, "conversationId" | "createdAt">,
) {
  const at = msOr(createdAt);
  const value = JSON.stringify({ conversationId, save, id, at } satisfies Deletion);
  db.insert(kv)
    .values({ key: DELETED + id, value })
    .onConflictDoUpdate({ target: kv.key, set: { value } })
    .run();
  // Other values there may be no JSON.
  const deletedAt = sql`iif(${isDeletion}, ${kv.value} ->> '$.at', null)`;
  db.delete(kv)
    .where(lt(deletedAt, at - FURTHEST_BACK_MS))
    .run();
}

const isDeletion = like(kv.key, `${DELETED}%`);

function deletions(db: AppDatabase): Deletion[] {
  const notes = db.select({ value: kv.value }).from(kv).where(isDeletion).all();
  return notes.map(({ value }) => JSON.parse(value));
}
