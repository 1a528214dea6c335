import { and, eq, not, sql } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { users } from "../../db/schema/chats";

// Whom the person blocked after the state to which a service went back could write and call again, without a word. The
// note stands in the database until that person is blocked there once more.

const KEY = "lostBlock:";

/** Of those that stand here, the ones that are not `told`. Call it before the snapshot is applied. */
export function noteLostBlocks(db: AppDatabase, told: string[]) {
  const isLost = and(eq(users.blocked, true), not(oneOf(users.id, told)));
  db.run(sql`insert or ignore into kv (key, value) select ${KEY} || id, id from users where ${isLost}`);
}

export function lostBlocks(db: AppDatabase): string[] {
  const rows = db.all<{ id: string }>(sql`
    select value as id from kv where key >= ${KEY} and key < ${`${KEY}~`}`);
  return rows.map(({ id }) => id);
}

/** Blocked again, or no longer meant to be. */
export function forgetLostBlock(db: AppDatabase, userId: string) {
  db.run(sql`delete from kv where key = ${KEY + userId}`);
}
