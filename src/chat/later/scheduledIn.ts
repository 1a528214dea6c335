/*
 * Reads the queue of messages to be sent later, straight from the database and without a promise,
 * and takes the text out of such a row.
 */
import { asc, eq } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { scheduledMessages } from "../../db/schema/queues";

export type ScheduledMessage = typeof scheduledMessages.$inferSelect;

/** What is to be sent into the chat later, the next one first. */
export function scheduledIn(db: AppDatabase, conversationId: string): ScheduledMessage[] {
  return db
    .select()
    .from(scheduledMessages)
    .where(eq(scheduledMessages.conversationId, conversationId))
    .orderBy(asc(scheduledMessages.sendAt))
    .all();
}

/**
 * Selects the id alone, as only the presence of a row matters; get() gives undefined when there is
 * none.
 */
export function isScheduled(db: AppDatabase, id: string): boolean {
  const isMessage = eq(scheduledMessages.id, id);
  return db.select({ id: scheduledMessages.id }).from(scheduledMessages).where(isMessage).get() !== undefined;
}

/**
 * Content without a text gives an empty string, so callers need no check.
 */
export function textOf({ content }: ScheduledMessage): string {
  return typeof content.text === "string" ? content.text : "";
}
