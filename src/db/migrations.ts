import { sql } from "drizzle-orm";
import type { DatabaseConnection } from "../platform/databaseContract";
import { DatabaseError } from "./DatabaseError";
import { type AppDatabase, databaseErrorFrom } from "./handle";
import { MIGRATION_STEPS } from "./migrationSteps";

export type MigrationSet = {
  journal: {
    version: string;
    dialect: string;
    entries: {
      idx: number;
      version: string;
      when: number;
      tag: string;
      breakpoints: boolean;
      canWait?: boolean;
    }[];
  };
  /** SQL by "m" and the entry's number in four digits. */
  migrations: Record<string, string>;
};

export const MIGRATIONS: MigrationSet = {
  journal: {
    version: "7",
    dialect: "sqlite",
    entries: MIGRATION_STEPS.map(({ when, tag, canWait }, idx) => ({
      idx,
      version: "6",
      when,
      tag,
      breakpoints: true,
      canWait,
    })),
  },
  migrations: Object.fromEntries(MIGRATION_STEPS.map((step, idx) => [keyOf(idx), step.sql])),
};

/** Brings a database up to date. A migration that fails leaves nothing behind and stops the rest. */
export function migrateNow(
  connection: DatabaseConnection,
  db: AppDatabase,
  { journal, migrations }: MigrationSet,
) {
  const steps = journal.entries.map(({ idx, tag, when, canWait }) => {
    const text = migrations[keyOf(idx)];
    if (!text) throw new Error(`Missing migration: ${tag}`);
    const note = `INSERT INTO __drizzle_migrations (hash, created_at) VALUES ('', ${when})`;
    return { when, canWait, sql: `${text.replaceAll("--> statement-breakpoint", ";")};\n${note};` };
  });

  // The query builder's own table for this, in its form, so that its tools understand the file.
  db.run(sql`CREATE TABLE IF NOT EXISTS __drizzle_migrations (
    id SERIAL PRIMARY KEY, hash text NOT NULL, created_at numeric
  )`);
  const received = db.all<{ when: number }>(sql`SELECT created_at AS "when" FROM __drizzle_migrations`);
  const done = new Set(received.map((row) => row.when));

  const missing = steps.filter(({ when }) => !done.has(when));
  // A new file gets them all in one go: somebody who was never here waits for it before an empty page.
  const batches = done.size === 0 ? [missing] : missing.map((step) => [step]);
  for (const batch of batches) {
    try {
      db.transaction(() => connection.exec(batch.map((step) => step.sql).join("\n")));
    } catch (cause) {
      const error = databaseErrorFrom(cause);
      if (error.failure === "full" && batch.every(({ canWait }) => canWait)) continue;
      throw asDamage(error);
    }
  }
}

/** These statements suit every sound file: one that refuses them is not what its own list of migrations says. */
function asDamage(error: DatabaseError) {
  return error.failure === "other" ? new DatabaseError("damaged", error.message) : error;
}

function keyOf(idx: number) {
  return `m${String(idx).padStart(4, "0")}`;
}
