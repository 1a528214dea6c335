import { and, eq, like, sql } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { kv, outbox } from "../db/schema/queues";
import { uuidv7 } from "../model/ids";
import { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../model/plans";
import { enqueueOp } from "./enqueueOp";
import { isSameRecord, type PlanRecord, withChanges } from "./planRecords";

// Several people may change one plan, expense or item at once, and each save names the whole record. So until a change
// made here is back from the service as an event, the service's own version is kept beside it. What others change
// meanwhile is taken over where this person left it alone. A save that has overtaken such a change on its way goes once
// more, with both.

export type PlanSave = keyof typeof INPUTS;

/** A row of one of the three tables. */
interface PlanRow {
  id: string;
  conversationId: string;
}

interface OwnEdit {
  conversationId: string;
  /** The service's version, as far as it was told; null for what was made here. */
  known: PlanRecord | null;
  /** Sent since, and not back yet. */
  sent: PlanRecord[];
}

const INPUTS = {
  "plan.save": SavePlanInput,
  "expense.save": SaveExpenseInput,
  "checklist.save": SaveChecklistItemInput,
};
const TABLES = { "plan.save": plans, "expense.save": planExpenses, "checklist.save": planItems };
const KEY = "planEdit:";

export function isPlanSave(op: string): op is PlanSave {
  return Object.hasOwn(INPUTS, op);
}

/** Call it before the record changes here. */
export function noteOwnEdit(db: AppDatabase, save: PlanSave, { id, conversationId }: PlanRow) {
  if (editOf(db, id)) return;
  const row = storedRow(db, save, id);
  keep(db, id, { conversationId, known: row && recordOf(save, row), sent: [] });
}

/** What somebody wrote over a record that they saw as `seen`, with what it has become since. */
export function withOthersChanges<Entry extends PlanRecord>(
  save: PlanSave,
  stored: PlanRow | undefined,
  seen: Entry | undefined,
  written: Entry,
): Entry {
  return stored && seen ? withChanges(recordOf(save, stored) as Entry, seen, written) : written;
}

export function isUnchanged(save: PlanSave, stored: PlanRow | undefined, record: PlanRecord): boolean {
  return stored !== undefined && isSameRecord(record, recordOf(save, stored));
}

/** The records that were changed here and aren't settled with the service yet. */
export function ownEdits(db: AppDatabase): Set<string> {
  const notes = db
    .select({ key: kv.key })
    .from(kv)
    .where(like(kv.key, `${KEY}%`))
    .all();
  return new Set(notes.map(({ key }) => key.slice(KEY.length)));
}

/** What the service tells of a record, with this person's changes on top. Events are told in their order, lists aren't. */
export function withOwnEdit<Row extends PlanRow>(
  db: AppDatabase,
  save: PlanSave,
  told: Row,
  source: "own event" | "other event" | "list",
): Row {
  const edit = editOf(db, told.id);
  const mine = edit && (storedRow(db, save, told.id) as Row | null);
  if (!edit || !mine) return told;
  const [known, wanted] = [recordOf(save, told), recordOf(save, mine)];
  const place = edit.sent.findLastIndex((sent) => isSameRecord(sent, known));
  if (place >= 0 && source !== "other event") {
    // A list may have it before the events in between. They say whether it has overtaken anything.
    if (source === "own event") keep(db, told.id, { ...edit, known, sent: edit.sent.slice(place + 1) });
    return mine;
  }
  keep(db, told.id, { ...edit, known });
  return { ...told, ...columnsOf(withChanges(known, edit.known, wanted), told, mine) };
}

/** A queued save goes out as the record reads now, and is noted as sent. Other operations stay as they are. */
export function withLatestPlan<Queued extends { op: string; payload: Record<string, unknown> }>(
  db: AppDatabase,
  queued: Queued,
): Queued {
  const { op, payload } = queued;
  if (!isPlanSave(op)) return queued;
  const id = String(payload.id);
  const edit = editOf(db, id);
  const row = edit && storedRow(db, op, id);
  if (!edit || !row) return queued;
  const record = recordOf(op, row);
  keep(db, id, { ...edit, sent: [...edit.sent, record] });
  return { ...queued, payload: { ...record } };
}

/**
 * Call it whenever a save was answered or came back. True when the service ended up with another version than this
 * phone: then the save is queued once more.
 */
export function settleOwnEdit(db: AppDatabase, save: PlanSave, id: string): boolean {
  const edit = editOf(db, id);
  if (!edit || edit.sent.length > 0 || isQueued(db, id)) return false;
  const row = storedRow(db, save, id);
  forgetOwnEdits(db, [id]);
  if (!row || !edit.known) return false;
  const payload = { ...recordOf(save, row) };
  if (isSameRecord(payload as PlanRecord, edit.known)) return false;
  keep(db, id, edit);
  const { conversationId } = edit;
  const now = Date.now();
  enqueueOp(db, { id: uuidv7(now), conversationId, op: save, payload, now });
  return true;
}

export function forgetOwnEdits(db: AppDatabase, ids: string[]) {
  if (ids.length === 0) return;
  db.delete(kv)
    .where(
      oneOf(
        kv.key,
        ids.map((id) => KEY + id),
      ),
    )
    .run();
}

/** For a chat whose missed events will not come: what was sent before is never seen to come back. */
export function forgetSentEdits(db: AppDatabase, conversationId: string) {
  for (const id of ownEdits(db)) {
    const edit = editOf(db, id);
    if (edit?.conversationId !== conversationId) continue;
    if (isQueued(db, id)) keep(db, id, { ...edit, sent: [] });
    else forgetOwnEdits(db, [id]);
  }
}

function isQueued(db: AppDatabase, id: string): boolean {
  const isSave = and(like(outbox.op, "%.save"), sql`${outbox.payload} ->> '$.id' = ${id}`);
  return db.select({ id: outbox.id }).from(outbox).where(isSave).get() !== undefined;
}

function editOf(db: AppDatabase, id: string): OwnEdit | null {
  const note = db
    .select()
    .from(kv)
    .where(eq(kv.key, KEY + id))
    .get();
  return note ? JSON.parse(note.value) : null;
}

function keep(db: AppDatabase, id: string, edit: OwnEdit) {
  const value = JSON.stringify(edit);
  db.insert(kv)
    .values({ key: KEY + id, value })
    .onConflictDoUpdate({ target: kv.key, set: { value } })
    .run();
}

function storedRow(db: AppDatabase, save: PlanSave, id: string): PlanRow | null {
  const table = TABLES[save];
  return db.select().from(table).where(eq(table.id, id)).get() ?? null;
}

function recordOf(save: PlanSave, row: PlanRow): PlanRecord {
  const columns = { ...row, done: isDone(row) };
  const fields = Object.keys(INPUTS[save].shape) as (keyof typeof columns)[];
  return Object.fromEntries(fields.map((field) => [field, columns[field]])) as unknown as PlanRecord;
}

/** Who ticked an item stays named, by the version that has it ticked. */
function columnsOf(record: PlanRecord, told: PlanRow, mine: PlanRow) {
  if (!("done" in record)) return record;
  const { done, ...columns } = record;
  const { doneBy, doneAt } = (done === isDone(told) ? told : mine) as typeof planItems.$inferSelect;
  return { ...columns, doneBy, doneAt };
}

function isDone(row: PlanRow): boolean {
  return "doneAt" in row && row.doneAt !== null;
}
