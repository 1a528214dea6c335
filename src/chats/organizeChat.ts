import { eq } from "drizzle-orm";
import { db } from "../db/connection";
import { type Conversation, getConversation } from "../db/conversationQueries";
import { conversations } from "../db/schema/chats";
import { api } from "../foundation/endpoints";
import type { OrganizeRequest } from "../model/conversations";
import { storeChat } from "../sync/storeChat";

type Marks = Pick<Conversation, "pinnedAt" | "archivedAt" | "markedUnread" | "favoriteAt">;

interface Asked {
  /** What the service last said. */
  confirmed: Marks;
  /** Not answered yet, oldest first. */
  changes: OrganizeRequest[];
}

/** By chat, while something is under way. */
const asked = new Map<string, Asked>();

/** Shows the change at once, and takes it back when the service refuses it. */
export async function organizeChat(conversationId: string, change: OrganizeRequest, meId: string) {
  const before = getConversation(db, conversationId);
  if (!before) return;
  const chat = asked.get(conversationId) ?? { confirmed: before, changes: [] };
  asked.set(conversationId, chat);
  chat.changes.push(change);
  const shown = marksAfter(change, before);
  write(conversationId, shown);

  const answer = await api.conversations
    .organize(conversationId, change)
    .finally(() => {
      chat.changes = chat.changes.filter((other) => other !== change);
      if (chat.changes.length === 0) asked.delete(conversationId);
    })
    .catch((error) => {
      takeBack(conversationId, shown, chat);
      throw error;
    });
  storeChat(answer, meId);
  chat.confirmed = getConversation(db, conversationId) ?? chat.confirmed;
}

/**
 * Touches only what this change wrote, and only where nothing newer has come since: other changes, here or on another
 * device, may have been accepted in the meantime.
 */
function takeBack(conversationId: string, shown: Partial<Marks>, { confirmed, changes }: Asked) {
  const current = getConversation(db, conversationId);
  if (!current) return;
  const sound = { ...confirmed };
  for (const change of changes) Object.assign(sound, marksAfter(change, sound));
  const untouched = (Object.keys(shown) as (keyof Marks)[]).filter((mark) => current[mark] === shown[mark]);
  write(conversationId, Object.fromEntries(untouched.map((mark) => [mark, sound[mark]])));
}

function write(conversationId: string, marks: Partial<Marks>) {
  if (Object.keys(marks).length === 0) return;
  db.update(conversations).set(marks).where(eq(conversations.id, conversationId)).run();
}

/** As the service does it: a pinned chat is never archived. */
function marksAfter({ pinned, archived, unread, favorite }: OrganizeRequest, before: Marks): Partial<Marks> {
  const now = Date.now();
  const marks: Partial<Marks> = {};
  if (pinned !== undefined) marks.pinnedAt = pinned ? (before.pinnedAt ?? now) : null;
  if (pinned) marks.archivedAt = null;
  if (archived !== undefined) marks.archivedAt = archived ? (before.archivedAt ?? now) : null;
  if (archived) marks.pinnedAt = null;
  if (unread !== undefined) marks.markedUnread = unread;
  if (favorite !== undefined) marks.favoriteAt = favorite ? (before.favoriteAt ?? now) : null;
  return marks;
}
