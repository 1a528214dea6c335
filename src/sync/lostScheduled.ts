import { eq } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { messages } from "../db/schema/chats";
import { kv } from "../db/schema/queues";
import type { MessageView } from "../model/views";
import { msOr, msOrNull } from "./times";

// A service that went back to an older state lacks the texts that were given to it since, to be sent at their time. The
// note stands in the database until they are there again, since the app may end before.

const KEY = "scheduledAreLost";

/**
 * `told` are the chats' last messages as the service has them now, not stored yet. What was scheduled before the newest
 * one that was here already was not lost: if it is gone, it was cancelled, perhaps on another phone.
 */
export function noteLostScheduled(db: AppDatabase, told: Pick<MessageView, "id" | "createdAt">[]) {
  const { id, serverTs } = messages;
  const ids = told.map((message) => message.id);
  const stored = db.select({ id, serverTs }).from(messages).where(oneOf(id, ids)).all();
  const times = new Map(stored.map((message) => [message.id, message.serverTs]));
  const stillThere = told.filter((message) => times.get(message.id) === msOrNull(message.createdAt));
  const since = Math.max(0, ...stillThere.map(({ createdAt }) => msOr(createdAt, 0)));
  db.insert(kv)
    .values({ key: KEY, value: String(since) })
    .onConflictDoNothing()
    .run();
}

/** Texts scheduled after that time may be lost. Null when none is. */
export function scheduledLostSince(db: AppDatabase): number | null {
  const note = db.select({ value: kv.value }).from(kv).where(eq(kv.key, KEY)).get();
  return note ? Number(note.value) : null;
}

export function forgetLostScheduled(db: AppDatabase) {
  db.delete(kv).where(eq(kv.key, KEY)).run();
}
