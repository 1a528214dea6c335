import { sql } from "drizzle-orm";
import { DatabaseError } from "./DatabaseError";
import type { AppDatabase } from "./handle";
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
export function migrateNow(db: AppDatabase, { journal, migrations }: MigrationSet) {
  const steps = journal.entries.map(({ idx, tag, when, canWait }) => {
    const text = migrations[keyOf(idx)];
    if (!text) throw new Error(`Missing migration: ${tag}`);
    return { when, canWait, statements: text.split("--> statement-breakpoint") };
  });

  // The query builder's own table for this, in its form, so that its tools understand the file.
  db.run(sql`CREATE TABLE IF NOT EXISTS __drizzle_migrations (
    id SERIAL PRIMARY KEY, hash text NOT NULL, created_at numeric
  )`);
  const received = db.all<{ when: number }>(sql`SELECT created_at AS "when" FROM __drizzle_migrations`);
  const done = new Set(received.map((row) => row.when));

  for (const { when, canWait, statements } of steps) {
    if (done.has(when)) continue;
    try {
      db.transaction((tx) => {
        for (const statement of statements) tx.run(sql.raw(statement));
        tx.run(sql`INSERT INTO __drizzle_migrations (hash, created_at) VALUES ('', ${when})`);
      });
    } catch (error) {
      if (canWait && error instanceof DatabaseError && error.failure === "full") continue;
      throw asDamage(error);
    }
  }
}

/** These statements suit every sound file: one that refuses them is not what its own list of migrations says. */
function asDamage(error: unknown) {
  const isRefused = error instanceof DatabaseError && error.failure === "other";
  return isRefused ? new DatabaseError("damaged", error.message) : error;
}

function keyOf(idx: number) {
  return `m${String(idx).padStart(4, "0")}`;
}
