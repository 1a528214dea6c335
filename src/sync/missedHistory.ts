import { sql } from "drizzle-orm";
import type { AppDatabase } from "../db/handle";

// A chat that started afresh lacks the messages between those that this phone had before and the newest. That stands
// in the database until the two meet, since the app may end before.

const KEY = "missedHistory:";

export interface MissedHistory {
  conversationId: string;
  /** Up to here the phone had everything. */
  downToSeq: number;
}

/** Call it before the chat's cursor moves. */
export function noteMissed(db: AppDatabase, conversationId: string) {
  missedHistory(db); // what is here by now doesn't count
  db.run(sql`
    insert into kv (key, value)
    select ${KEY} || id, min(cursor_seq, last_seq) from conversations where id = ${conversationId}
    on conflict do update set value = min(cast(value as integer), cast(excluded.value as integer))`);
}

export function missedHistory(db: AppDatabase): MissedHistory[] {
  db.run(sql`
    delete from kv where key >= ${KEY} and key < ${`${KEY}~`} and not exists (
      select 1 from conversations where ${KEY} || id = key and not history_complete
        and (oldest_seq is null or oldest_seq > cast(value as integer))
    )`);
  return db.all<MissedHistory>(sql`
    select substr(key, ${KEY.length + 1}) as "conversationId", cast(value as integer) as "downToSeq"
    from kv where key >= ${KEY} and key < ${`${KEY}~`}`);
}

/** The service has none of it. */
export function forgetMissed(db: AppDatabase, conversationId: string) {
  db.run(sql`delete from kv where key = ${KEY + conversationId}`);
}
