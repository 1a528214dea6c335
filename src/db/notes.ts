import { and, eq, gte, lt } from "drizzle-orm";
import { oneOf } from "./batches";
import type { AppDatabase } from "./handle";
import { kv } from "./schema/queues";

// Small values that need no table of their own.

export function noted(db: AppDatabase, key: string): string | null {
  return db.select({ value: kv.value }).from(kv).where(eq(kv.key, key)).get()?.value ?? null;
}

export function note(db: AppDatabase, key: string, value = "") {
  db.insert(kv).values({ key, value }).onConflictDoUpdate({ target: kv.key, set: { value } }).run();
}

export function forgetNotes(db: AppDatabase, ...keys: string[]) {
  db.delete(kv).where(oneOf(kv.key, keys)).run();
}

/** By what follows the prefix in their keys. */
export function notesUnder(db: AppDatabase, prefix: string): Map<string, string> {
  // A range is looked up in the index, which a pattern is not.
  const isUnder = and(gte(kv.key, prefix), lt(kv.key, `${prefix}\u{10FFFF}`));
  const notes = db.select().from(kv).where(isUnder).all();
  return new Map(notes.map(({ key, value }) => [key.slice(prefix.length), value]));
}
