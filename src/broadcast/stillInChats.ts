import { and, eq, isNull } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { messages } from "../db/schema/chats";
import type { BroadcastSent } from "./broadcastStore";

const NONE: ReadonlySet<string> = new Set();

/** Words are not to be read here after they are gone from all chats, or while those are hidden. */
export function stillInChats(db: AppDatabase, sent: BroadcastSent[], hiddenChats = NONE): BroadcastSent[] {
  const { id, conversationId, deletedAt, hiddenLocally } = messages;
  const ids = sent.flatMap(({ messageIds = [] }) => messageIds);
  const shown = db
    .select({ id, conversationId })
    .from(messages)
    .where(and(oneOf(id, ids), isNull(deletedAt), eq(hiddenLocally, false)))
    .all()
    .filter((message) => !hiddenChats.has(message.conversationId));
  const shownIds = new Set(shown.map((message) => message.id));
  return sent.filter(({ messageIds }) => !messageIds || messageIds.some((id) => shownIds.has(id)));
}
