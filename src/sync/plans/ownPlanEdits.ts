import { and, eq, min, sql } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { forgetNotes, note, noted, notesUnder } from "../../db/notes";
import { outbox } from "../../db/schema/queues";
import { writeRows } from "../../db/writeRows";
import { uuidv7 } from "../../model/ids";
import { enqueueOp } from "../enqueueOp";
import {
  changedFields,
  columnsOf,
  isPlanSave,
  PLAN_OPS,
  type PlanRecord,
  type PlanRow,
  type PlanSave,
  recordOf,
  TABLES,
  withFields,
} from "./planRecords";

// A plan, an expense or an item is stored as the service tells it, with what waits in the outbox on top. Until that has
// come back as an event, a note keeps what was told.

interface OwnEdit {
  conversationId: string;
  /** Null, or absent, for what was written here anew. */
  told?: PlanRow | null;
  /** The fields that were changed here, as earlier versions noted them: their saves don't name any. */
  own?: string[];
}

interface WaitingOp {
  op: string;
  /** Null for a deletion. */
  written: PlanRecord | null;
  /** Absent for what was written here anew. */
  changes?: string[];
}

type OutboxRow = typeof outbox.$inferSelect;

const KEY = "planEdit:";
/** A save names its record by `id`, and a deletion in one of the other ways. */
const RECORD_ID = sql<string>`coalesce(${outbox.payload} ->> '$.id', ${outbox.payload} ->> '$.planId',
  ${outbox.payload} ->> '$.expenseId', ${outbox.payload} ->> '$.itemId')`;

/** Call it before the record changes here. */
export function noteOwnEdit(db: AppDatabase, conversationId: string, id: string, stored: PlanRow | null) {
  if (!editOf(db, id)) keep(db, id, { conversationId, told: stored });
}

/**
 * `told` is null for what the service doesn't have, or not any more. `mayAnswer`: it may be what became of a change that
 * waits here, since only the answer got lost.
 */
export function storeTold(
  db: AppDatabase,
  save: PlanSave,
  id: string,
  told: PlanRow | null,
  mayAnswer = false,
) {
  const [edit, mine] = [editOf(db, id), storedRow(db, save, id)];
  const record = told && recordOf(save, told);
  const waiting = waitingFor(db, id);
  const isDone = ({ written, changes }: WaitingOp) => {
    if (!record) return !written || changes !== undefined;
    if (!written) return false;
    // Two people may write down the same payment, which has the same id then. Without a note, it is a correction that an
    // early version has left.
    if (!changes) return edit !== null && (save === "plan.save" || told.createdBy === mine?.createdBy);
    return mayAnswer && changedFields(record, withFields(record, written, changes)).length === 0;
  };
  while (waiting[0] && isDone(waiting[0])) {
    db.delete(outbox).where(eq(outbox.id, waiting.shift()!.op)).run();
  }
  const shown = waiting.reduce(
    (now, { written, changes }) => (written && changes ? now && withFields(now, written, changes) : written),
    record,
  );

  if (edit && waiting.length > 0) keep(db, id, { ...edit, told });
  else forgetOwnEdits(db, [id]);
  const [table, stamps] = [TABLES[save], told ?? mine];
  if (shown && stamps) {
    const row = { ...stamps, ...columnsOf(shown, told, mine) };
    writeRows<SQLiteTable>(db, table, [row], { key: ["id"] });
  } else db.delete(table).where(eq(table.id, id)).run();
}

/** The service refuses it for good. Somebody who was removed from the chat gets no list to put it right. */
export function undoPlanSave(
  db: AppDatabase,
  save: PlanSave,
  { conversationId, payload, createdAt }: OutboxRow,
) {
  const id = String(payload.id);
  const { receiptBlobId, changes = ["receiptBlobId"] } = payload;
  if (receiptBlobId && (changes as string[]).includes("receiptBlobId")) {
    // A service that went back has lost the photo, too. What was paid counts all the same.
    const withoutPhoto = { ...payload, receiptBlobId: null };
    const again = { id: uuidv7(), conversationId, op: save, payload: withoutPhoto };
    enqueueOp(db, { ...again, now: createdAt, isLate: true });
  }
  const edit = editOf(db, id);
  if (edit) storeTold(db, save, id, edit.told ?? null);
}

/** As the record reads now: a service that knows of no `changes` takes all of it. */
export function withLatestPlan(db: AppDatabase, row: OutboxRow): OutboxRow {
  const stored = isPlanSave(row.op) && storedRow(db, row.op, String(row.payload.id));
  if (!stored) return row;
  return { ...row, payload: { ...row.payload, ...recordOf(row.op as PlanSave, stored) } };
}

/** As if nobody had ever told it. A plan goes before all that waits: the service takes no expense without it. */
export function saveAgain<Row extends PlanRow>(db: AppDatabase, save: PlanSave, row: Row) {
  const { id, conversationId } = row;
  dropOwnEdit(db, save, id);
  keep(db, id, { conversationId, told: null });
  writeRows<SQLiteTable>(db, TABLES[save], [row]);
  const queued = { id: uuidv7(), conversationId, op: save, payload: { ...recordOf(save, row) } };
  const isPlan = save === "plan.save";
  enqueueOp(db, { ...queued, now: isPlan ? beforeAll(db) : Date.now(), isLate: isPlan });
}

/** As if it had never been written here. */
export function dropOwnEdit(db: AppDatabase, save: PlanSave, id: string) {
  db.delete(outbox)
    .where(and(eq(outbox.op, save), eq(RECORD_ID, id)))
    .run();
  db.delete(TABLES[save]).where(eq(TABLES[save].id, id)).run();
  forgetOwnEdits(db, [id]);
}

/** The service takes it from nobody any more. */
export function withdrawChange(db: AppDatabase, id: string, field: string) {
  for (const { op, written, changes } of waitingFor(db, id)) {
    const payload = { ...written, changes: changes?.filter((changed) => changed !== field) };
    if (written && changes) db.update(outbox).set({ payload }).where(eq(outbox.id, op)).run();
  }
}

/** The first place in what waits. */
function beforeAll(db: AppDatabase): number {
  const first = db
    .select({ at: min(outbox.createdAt) })
    .from(outbox)
    .get();
  return (first?.at ?? Date.now()) - 1;
}

/** The records that wait here, or whose last change hasn't come back yet. */
export function ownEdits(db: AppDatabase): Set<string> {
  const waiting = db.select({ id: RECORD_ID }).from(outbox).where(oneOf(outbox.op, PLAN_OPS)).all();
  return new Set([...notesUnder(db, KEY).keys(), ...waiting.map(({ id }) => id)]);
}

/** Chats in which something was written anew, and taken by the service, and hasn't come back yet. */
export function chatsWithUnseen(db: AppDatabase): Set<string> {
  const unseen = [...ownEdits(db)].filter((id) => isNews(db, id) && waitingFor(db, id).length === 0);
  return new Set(unseen.map((id) => editOf(db, id)!.conversationId));
}

/** Whether it was written here, and isn't known to have arrived. */
export function isNews(db: AppDatabase, id: string): boolean {
  const edit = editOf(db, id);
  return edit !== null && !edit.told;
}

/** Oldest first. */
export function waitingFor(db: AppDatabase, id: string): WaitingOp[] {
  const edit = editOf(db, id);
  const rows = db
    .select()
    .from(outbox)
    .where(and(oneOf(outbox.op, PLAN_OPS), eq(RECORD_ID, id)))
    .orderBy(outbox.createdAt, sql`rowid`)
    .all();
  return rows.map(({ id: op, op: type, payload }) => ({
    op,
    written: isPlanSave(type) ? (payload as unknown as PlanRecord) : null,
    changes: (payload.changes as string[] | undefined) ?? (edit?.told ? edit.own : undefined),
  }));
}

export function forgetOwnEdits(db: AppDatabase, ids: string[]) {
  forgetNotes(db, ...ids.map((id) => KEY + id));
}

export function editOf(db: AppDatabase, id: string): OwnEdit | null {
  return JSON.parse(noted(db, KEY + id) ?? "null");
}

function keep(db: AppDatabase, id: string, edit: OwnEdit) {
  note(db, KEY + id, JSON.stringify(edit));
}

export function storedRow(db: AppDatabase, save: PlanSave, id: string): PlanRow | null {
  const table = TABLES[save];
  return db.select().from(table).where(eq(table.id, id)).get() ?? null;
}
