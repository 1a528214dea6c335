import { and, eq, gte, inArray, lt, not, or, type SQL, sql } from "drizzle-orm";
import { oneOf } from "../../db/batches";
import type { AppDatabase } from "../../db/handle";
import { messages, reactions } from "../../db/schema/chats";
import { sealedReactions } from "../../db/schema/encryption";
import type { HistoryPage } from "../../foundation/endpoints";
import { isJsonObject } from "../../model/json";

/**
 * A page of history has all reactions to the messages between its first one and the number that it was asked for.
 * What else this phone has of them was taken back while it was away, or the service lost it.
 */
export function dropOutdatedReactions(
  db: AppDatabase,
  conversationId: string,
  page: HistoryPage,
  beforeSeq: number | null,
) {
  const firstSeq = page.hasMore ? (page.messages[0]?.seq ?? 0) : 0;
  const isBefore = beforeSeq === null ? undefined : lt(messages.seq, beforeSeq);
  const covered = db
    .select({ id: messages.id })
    .from(messages)
    .where(and(eq(messages.conversationId, conversationId), gte(messages.seq, firstSeq), isBefore));
  const onPage = page.messages.map(({ id }) => id); // they may not be stored yet
  const isCovered = ({ messageId }: typeof reactions | typeof sealedReactions) =>
    or(inArray(messageId, covered), oneOf(messageId, onPage));

  const listed = page.reactions.map((one) => `${one.messageId} ${one.userId} ${one.emoji}`);
  const sealedIds = (page.sealedReactions ?? []).filter(isJsonObject).map(({ id }) => String(id));
  const isListed = or(oneOf(sealedReactions.id, sealedIds), oneOf(keyOf(sealedReactions), listed));
  db.delete(sealedReactions)
    .where(and(isCovered(sealedReactions), sql`${isListed} is not true`))
    .run();
  const isSealed = sql`exists (
    select 1 from ${sealedReactions} where ${sealedReactions.messageId} = ${reactions.messageId}
    and ${keyOf(sealedReactions)} = ${keyOf(reactions)})`;
  db.delete(reactions)
    .where(and(isCovered(reactions), not(oneOf(keyOf(reactions), listed)), not(isSealed)))
    .run();
}

/**
 * To messages that this phone has yet to page in. Pages bring what still stands, and a message that the service lost
 * comes again without them.
 */
export function dropEarlyReactions(db: AppDatabase) {
  for (const table of [reactions, sealedReactions]) {
    db.delete(table)
      .where(sql`not exists (select 1 from ${messages} where ${messages.id} = ${table.messageId})`)
      .run();
  }
}

/** Null for a sealed one that couldn't be opened. */
function keyOf({ messageId, userId, emoji }: typeof reactions | typeof sealedReactions): SQL {
  return sql`${messageId} || ' ' || ${userId} || ' ' || ${emoji}`;
}
