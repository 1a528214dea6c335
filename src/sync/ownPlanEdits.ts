import { and, eq, like, min, ne, sql } from "drizzle-orm";
import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { kv, outbox } from "../db/schema/queues";
import { writeRows } from "../db/writeRows";
import { uuidv7 } from "../model/ids";
import { SaveChecklistItemInput, SaveExpenseInput, SavePlanInput } from "../model/plans";
import { enqueueOp } from "./enqueueOp";
import { changedFields, isSameRecord, type PlanRecord, withChanges, withFields } from "./planRecords";

// Several people may change one plan, expense or item at once, and each save names the whole record. So until a change
// made here is back from the service as an event, the service's own versions are kept beside it. What others change
// meanwhile is taken over where this person left it alone. A save that has overtaken such a change on its way goes once
// more, with both.
//
// Nothing tells on which version a save was based. When it brings back what stood there a moment ago, its writer hadn't
// seen the newer value, and their phone is about to notice. Taken for a change, it would send two phones into an endless
// exchange of each other's values.

export type PlanSave = keyof typeof INPUTS;

/** A row of one of the three tables. */
export interface PlanRow {
  id: string;
  conversationId: string;
  createdAt: number;
  updatedAt: number;
}

/** What the service had at some time. */
interface Version {
  /** Null where only a list told of it. */
  by: string | null;
  at: number;
  /** Null for what was made here. */
  record: PlanRecord | null;
}

interface OwnEdit {
  conversationId: string;
  /** Written down here without knowing of any other, until the service has it. */
  isNew?: boolean;
  /** The last one is what the service has now, as far as it was told. */
  versions: Version[];
  /** The fields that were changed here, until the service has them so. */
  own: string[];
  /** Sent since, and not back yet. */
  sent: { op: string; record: PlanRecord }[];
  /** The queued save that went last. */
  tried: string | null;
  /** How often it was sent once more since this person changed something. */
  repeats?: number;
  /** What the service told last, as it is stored here. */
  told?: PlanRow;
}

const INPUTS = {
  "plan.save": SavePlanInput,
  "expense.save": SaveExpenseInput,
  "checklist.save": SaveChecklistItemInput,
};
export const TABLES = { "plan.save": plans, "expense.save": planExpenses, "checklist.save": planItems };
const KEY = "planEdit:";
const MOST_VERSIONS = 8;
/** So long a phone may not have heard of a version while its own saves still arrive. */
const UNSEEN_MS = 30_000;
/** Then the service's version counts. Whatever is taken for a change here, phones must not go on answering each other. */
const MOST_REPEATS = 5;

export function isPlanSave(op: string): op is PlanSave {
  return Object.hasOwn(INPUTS, op);
}

/** Call it before the record changes here. */
export function noteOwnEdit(db: AppDatabase, save: PlanSave, conversationId: string, written: PlanRecord) {
  const { id } = written;
  const row = storedRow(db, save, id);
  const before = row && recordOf(save, row);
  const first = { by: null, at: row?.updatedAt ?? 0, record: before };
  const begun = { conversationId, versions: [first], own: [], sent: [], tried: null, told: row ?? undefined };
  const edit: OwnEdit = editOf(db, id) ?? { ...begun, isNew: !row };
  const changed = [...edit.own, ...(before ? changedFields(before, written) : [])];
  // What was changed and changed back before it went leaves nothing to insist on.
  const known = [edit.versions.at(-1)?.record, ...edit.sent.map(({ record }) => record)];
  // After a fresh start nothing may be known of what is on its way.
  const news = known.some(Boolean)
    ? known.flatMap((record) => (record ? changedFields(record, written) : []))
    : changed;
  keep(db, id, { ...edit, own: [...new Set(news)].filter((field) => changed.includes(field)), repeats: 0 });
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

/** The records that were changed here since the last list of them. */
export function ownEdits(db: AppDatabase): Set<string> {
  const notes = db
    .select({ key: kv.key })
    .from(kv)
    .where(like(kv.key, `${KEY}%`))
    .all();
  return new Set(notes.map(({ key }) => key.slice(KEY.length)));
}

/** What was written here anew and taken by the service, and hasn't come back from it yet. With the chats. */
export function unseenEntries(db: AppDatabase): Map<string, string> {
  const unseen = new Map<string, string>();
  for (const id of ownEdits(db)) {
    const edit = editOf(db, id);
    if (edit?.isNew && edit.sent.length > 0 && !isQueued(db, id)) unseen.set(id, edit.conversationId);
  }
  return unseen;
}

/**
 * What the service tells of a record, with this person's changes on top. `by` wrote it, as an event says; lists don't.
 */
export function withOwnEdit<Row extends PlanRow>(
  db: AppDatabase,
  save: PlanSave,
  told: Row,
  by: "me" | (string & {}) | null,
): Row {
  const noted = editOf(db, told.id);
  // A list that was ahead of the events says nothing new: it must not make the event that it knew look like an old one.
  const isPast = ({ at, by: author }: Version, place: number) =>
    by === null || author !== null || place === 0 || at < told.updatedAt;
  const edit = noted && { ...noted, versions: noted.versions.filter(isPast) };
  const mine = edit && (storedRow(db, save, told.id) as Row | null);
  if (!edit || !mine) return told;
  const [record, wanted] = [recordOf(save, told), recordOf(save, mine)];
  const refused = (sent: PlanRecord) => changedFields(sent, record);
  const answered = edit.sent.find((sent) => refused(sent.record).every((field) => field === "currency"));
  // Another phone of this person has seen no more of what is written here than anybody else.
  const version = { by: by === "me" && !answered ? "my other phone" : by, at: told.updatedAt, record };
  const versions = [...edit.versions, version].slice(-MOST_VERSIONS);
  if (answered && (by === "me" || by === null)) {
    // Once something was paid, the service keeps the plan's currency.
    const current = withFields(wanted, record, refused(answered.record));
    // A list may have it before the events in between. They say whether it has overtaken anything.
    if (by === "me") {
      const own = changedFields(record, current).filter((field) => edit.own.includes(field));
      const sent = edit.sent.slice(edit.sent.findLastIndex(({ op }) => op === answered.op) + 1);
      keep(db, told.id, { ...edit, isNew: false, versions, own, sent, told });
      // Its answer got lost. Tried again, it would change nothing any more, whatever it says by then.
      db.delete(outbox).where(eq(outbox.id, answered.op)).run();
    } else keep(db, told.id, { ...edit, told });
    return { ...told, ...columnsOf(current, told, mine) };
  }
  const isOthers = (field: string) => !edit.own.includes(field);
  const latest = edit.versions.at(-1)?.record;
  // No save from here is on its way, or has just overtaken others: then it simply counts as it is.
  const hasCrossed = edit.sent.length > 0 || !latest || changedFields(latest, wanted).some(isOthers);
  const news = hasCrossed ? changesIn(version, edit.versions) : changedFields(latest, record);
  const changed = news.filter(isOthers);
  keep(db, told.id, { ...edit, versions, told });
  return { ...told, ...columnsOf(withFields(wanted, record, changed), told, mine) };
}

/**
 * What its writer has changed in it. They began with the version from which the fewest changes lead here, of those that
 * they can have seen last: at least their own.
 */
function changesIn({ by, at, record }: Version & { record: PlanRecord }, versions: Version[]): string[] {
  const changesTo = (version: Version) => {
    return version.record ? changedFields(version.record, record) : Object.keys(record);
  };
  if (by === null) return changesTo(versions.at(-1)!);
  const isRecent = (version: Version) => version.at >= at - UNSEEN_MS;
  const oldest = versions.findLastIndex((version) => version.by === by || !isRecent(version));
  const seen = versions.slice(Math.max(0, oldest)).map(changesTo);
  const byOthers = versions.filter((version) => version.by !== by && isRecent(version)).map(changesTo);

  const isNew = (field: string) => [...seen, ...byOthers].every((changed) => changed.includes(field));
  const unlikely = (changed: string[]) => changed.length + changed.filter((field) => !isNew(field)).length;
  const [likeliest = []] = seen
    .filter(({ length }) => length > 0)
    .reverse()
    .sort((one, other) => unlikely(one) - unlikely(other));
  return likeliest.filter(isNew);
}

/** A queued save goes out as the record reads now, and is noted as sent. Other operations stay as they are. */
export function withLatestPlan<Queued extends { id: string; op: string; payload: Record<string, unknown> }>(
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
  if (edit.tried !== queued.id) dropIncluded(db, id, queued.id);
  keep(db, id, { ...edit, tried: queued.id, sent: [...edit.sent, { op: queued.id, record }] });
  return { ...queued, payload: { ...record } };
}

/**
 * What later saves of the record have to say goes with this one: sent again, they would overtake others for nothing.
 * Not with a second try, though, since the service may have taken the first.
 */
function dropIncluded(db: AppDatabase, id: string, op: string) {
  const isDeletion = oneOf(outbox.op, ["plan.delete", "expense.delete", "checklist.delete"]);
  if (db.select({ id: outbox.id }).from(outbox).where(isDeletion).get()) return; // it may come back after that
  db.delete(outbox)
    .where(and(isSaveOf(id), ne(outbox.id, op)))
    .run();
}

/**
 * Call it whenever a save was answered or came back. True when the service ended up with another version than this
 * phone: then the save is queued once more.
 */
export function settleOwnEdit(db: AppDatabase, save: PlanSave, id: string): boolean {
  const edit = editOf(db, id);
  if (!edit || edit.sent.length > 0 || isQueued(db, id)) return false;
  const row = storedRow(db, save, id);
  const known = edit.versions.at(-1)?.record;
  if (!row || !known) {
    forgetOwnEdits(db, [id]);
    return false;
  }
  const payload = { ...recordOf(save, row) };
  const { conversationId, repeats = 0, told } = edit;
  const isSettled = isSameRecord(payload as PlanRecord, known);
  if (isSettled || (told && repeats >= MOST_REPEATS)) {
    if (!isSettled) db.update(TABLES[save]).set(told!).where(eq(TABLES[save].id, id)).run();
    // The versions stay until the next list: somebody's save may still be on its way that has seen none of the last ones.
    keep(db, id, { ...edit, own: [], tried: null, repeats: 0 });
    return false;
  }
  keep(db, id, { ...edit, repeats: repeats + 1 });
  const now = Date.now();
  enqueueOp(db, { id: uuidv7(now), conversationId, op: save, payload, now });
  return true;
}

/** As if it had never been written here. */
export function dropOwnEdit(db: AppDatabase, save: PlanSave, id: string) {
  db.delete(outbox).where(isSaveOf(id)).run();
  db.delete(TABLES[save]).where(eq(TABLES[save].id, id)).run();
  forgetOwnEdits(db, [id]);
}

/** It goes before all that waits: the service takes no expense without its plan. */
export function saveAgain<Row extends PlanRow>(db: AppDatabase, save: PlanSave, row: Row, beforeAt: number) {
  const { id, conversationId } = row;
  const record = recordOf(save, row);
  noteOwnEdit(db, save, conversationId, record);
  writeRows<SQLiteTable>(db, TABLES[save], [row], { key: ["id"] });
  if (save === "plan.save") db.delete(outbox).where(isSaveOf(id)).run();
  else if (isQueued(db, id)) return;
  const queued = { id: uuidv7(), conversationId, op: save, payload: { ...record } };
  enqueueOp(db, { ...queued, now: beforeAt, isLate: true });
}

/** The first place in what waits. */
export function beforeAll(db: AppDatabase): number {
  const first = db
    .select({ at: min(outbox.createdAt) })
    .from(outbox)
    .get();
  return (first?.at ?? Date.now()) - 1;
}

/**
 * It was deleted elsewhere: a change that still waits here would bring it back. What was written anew stays, also when
 * it has the id of what was deleted, as the same payment has.
 */
export function giveUpOwnEdit(db: AppDatabase, id: string) {
  const edit = editOf(db, id);
  const isKnown = edit?.versions.some(({ record }) => record !== null);
  if (!isKnown || edit?.isNew) return;
  db.delete(outbox).where(isSaveOf(id)).run();
  forgetOwnEdits(db, [id]);
}

/** What the service had of a chat, and doesn't list any more. */
export function giveUpDeleted(db: AppDatabase, conversationId: string, listed: { id: string }[]) {
  const ids = new Set(listed.map(({ id }) => id));
  for (const id of ownEdits(db)) {
    if (!ids.has(id) && editOf(db, id)?.conversationId === conversationId) giveUpOwnEdit(db, id);
  }
}

/** The service refuses it for good. Somebody who was removed from the chat gets no list to put it right. */
export function undoOwnEdit(db: AppDatabase, save: PlanSave, id: string) {
  const [edit, table] = [editOf(db, id), TABLES[save]];
  if (edit && !isQueued(db, id)) {
    const row = storedRow(db, save, id) as typeof planExpenses.$inferSelect | null;
    if (row?.receiptBlobId) {
      // A service that went back has lost the photo, too. What was paid counts all the same.
      keep(db, id, { ...edit, sent: [] });
      const kept = { ...row, receiptBlobId: null };
      return saveAgain(db, save, kept, beforeAll(db));
    }
    if (edit.told) db.update(table).set(edit.told).where(eq(table.id, id)).run();
    else db.delete(table).where(eq(table.id, id)).run();
  }
  forgetOwnEdits(db, [id]);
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
    if (isQueued(db, id)) keep(db, id, { ...edit, isNew: false, sent: [] });
    else forgetOwnEdits(db, [id]);
  }
}

function isQueued(db: AppDatabase, id: string): boolean {
  return db.select({ id: outbox.id }).from(outbox).where(isSaveOf(id)).get() !== undefined;
}

function isSaveOf(id: string) {
  return and(like(outbox.op, "%.save"), sql`${outbox.payload} ->> '$.id' = ${id}`);
}

export function editOf(db: AppDatabase, id: string): OwnEdit | null {
  const note = db
    .select()
    .from(kv)
    .where(eq(kv.key, KEY + id))
    .get();
  return note ? JSON.parse(note.value) : null;
}

export function keep(db: AppDatabase, id: string, edit: OwnEdit) {
  const value = JSON.stringify(edit);
  db.insert(kv)
    .values({ key: KEY + id, value })
    .onConflictDoUpdate({ target: kv.key, set: { value } })
    .run();
}

export function storedRow(db: AppDatabase, save: PlanSave, id: string): PlanRow | null {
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
