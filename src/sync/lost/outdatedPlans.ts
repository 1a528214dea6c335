import { and, desc, eq, isNotNull, like, lte, ne } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { conversations, messages } from "../../db/schema/chats";
import { plans } from "../../db/schema/places";
import { kv } from "../../db/schema/queues";
import { forgetSentEdits } from "../ownPlanEdits";
import { newestTold } from "./lostPlans";

// The chats whose plans have changed without a word. In the database, since the app may end before their lists are here.

const KEY = "outdatedPlans:";

/** What was known as the chat started afresh. If the service still has it, what is older and missing there was deleted. */
export interface KnownThen {
  /** When the newest entry was made. 0 where the service has certainly gone back: nothing was deleted meanwhile. */
  newestEntryAt: number;
  message?: { id: string; seq: number; at: number };
}

/** Call it before the chat's cursor moves. */
export function noteOutdatedPlans(db: AppDatabase, conversationId: string, wentBack: boolean) {
  forgetSentEdits(db, conversationId);
  const isOfChat = eq(plans.conversationId, conversationId);
  if (!db.select({ id: plans.id }).from(plans).where(isOfChat).get()) return;
  const known: KnownThen = wentBack
    ? { newestEntryAt: 0 }
    : { newestEntryAt: newestTold(db, conversationId), message: newestMessage(db, conversationId) };
  const value = JSON.stringify(known);
  const note = db.insert(kv).values({ key: KEY + conversationId, value });
  if (wentBack) note.onConflictDoUpdate({ target: kv.key, set: { value } }).run();
  else note.onConflictDoNothing().run();
}

/** Until the chat's list is here, some of its plans may be lost. */
export function arePlansOutdated(db: AppDatabase, conversationId: string): boolean {
  return knownThen(db, conversationId) !== undefined;
}

export function knownThen(db: AppDatabase, conversationId: string): KnownThen | undefined {
  const isNote = eq(kv.key, KEY + conversationId);
  const note = db.select({ value: kv.value }).from(kv).where(isNote).get();
  const known: KnownThen | number | undefined = note && JSON.parse(note.value);
  return typeof known === "number" ? { newestEntryAt: known } : known; // as earlier versions noted it
}

export function chatsWithOutdatedPlans(db: AppDatabase): string[] {
  const notes = db
    .select({ key: kv.key })
    .from(kv)
    .where(like(kv.key, `${KEY}%`))
    .all();
  return notes.map(({ key }) => key.slice(KEY.length));
}

export function forgetOutdatedPlans(db: AppDatabase, conversationId: string) {
  db.delete(kv)
    .where(eq(kv.key, KEY + conversationId))
    .run();
}

function newestMessage(db: AppDatabase, conversationId: string): KnownThen["message"] {
  const { id, seq, serverTs, kind } = messages;
  const isTold = and(isNotNull(serverTs), ne(kind, "system"), lte(seq, conversations.cursorSeq));
  const newest = db
    .select({ id, seq, at: serverTs })
    .from(messages)
    .innerJoin(conversations, eq(conversations.id, messages.conversationId))
    .where(and(eq(messages.conversationId, conversationId), isTold))
    .orderBy(desc(seq))
    .get();
  return newest as KnownThen["message"];
}
