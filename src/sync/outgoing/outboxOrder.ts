import { and, eq, not, type SQL, sql } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { messages } from "../../db/schema/chats";
import { outbox, pendingUploads } from "../../db/schema/queues";
import type { Clock } from "../clock";

const MAX_BACKOFF_MS = 30_000;
const BACKOFF_SPREAD_MS = 500;

type OutboxRow = typeof outbox.$inferSelect;

/** The first operation, over all chats, that may go now. */
export function nextRow(db: AppDatabase, now: number, goesThere: SQL): OutboxRow | undefined {
  const places = sql`select rowid, row_number() over (
    partition by ${sql.identifier("conversation_id")} order by ${sql.identifier("created_at")}, rowid
  ) as place from ${outbox} where ${goesThere}`;
  const firstOfEachChat = db
    .select()
    .from(outbox)
    .where(sql`rowid in (select rowid from (${places}) where place = 1)`)
    .orderBy(outbox.createdAt, sql`rowid`)
    .all();
  const waiting: string[] = [];
  for (const first of firstOfEachChat) {
    const row = targetFirst(db, first);
    if (row && isDue(row, now)) return row;
    if (!row) waiting.push(first.id);
  }
  // A film may take long. What is about it goes when it does, and the rest of the chat before.
  if (waiting.length > 0) return nextRow(db, now, and(goesThere, not(oneOf(outbox.id, waiting)))!);
}

/**
 * Nothing goes before the message that it is about: a reply before the one it answers, a reaction before the one it
 * is set on. That message may still be uploading, and then there is none to send; or it stands behind, because the
 * phone's clock was put back, and then it goes first.
 */
export function targetFirst(db: AppDatabase, row: OutboxRow): OutboxRow | null {
  const targetId = row.op === "message.send" ? row.payload.replyToId : row.payload.messageId;
  if (typeof targetId !== "string") return row;
  const target = db
    .select({ id: messages.id })
    .from(messages)
    .where(
      and(
        eq(messages.id, targetId),
        eq(messages.conversationId, row.conversationId),
        eq(messages.status, "pending"),
        // Nothing will ever send these.
        sql`${messages.deletedAt} is null and not ${messages.hiddenLocally}`,
      ),
    )
    .get();
  if (!target) return row;
  const itsSend = db
    .select()
    .from(outbox)
    .where(and(eq(outbox.op, "message.send"), sql`${outbox.payload} ->> '$.id' = ${target.id}`))
    .get();
  if (itsSend) return targetFirst(db, itsSend);
  const upload = db.select().from(pendingUploads).where(eq(pendingUploads.messageId, target.id)).get();
  return upload ? null : row;
}

/** A time further off than any wait was written before the phone's clock was put back. */
function isDue({ nextAttemptAt }: OutboxRow, now: number) {
  return nextAttemptAt <= now || nextAttemptAt > now + MAX_BACKOFF_MS + BACKOFF_SPREAD_MS;
}

/** Before it is tried again after so many attempts. */
export function waitAfter(attempts: number, clock: Pick<Clock, "random">): number {
  return Math.min(MAX_BACKOFF_MS, 1000 * 2 ** attempts) + clock.random() * BACKOFF_SPREAD_MS;
}
