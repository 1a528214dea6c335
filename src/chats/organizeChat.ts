import { eq } from "drizzle-orm";
import { db } from "../db/connection";
import { type Conversation, getConversation } from "../db/conversationQueries";
import { conversations } from "../db/schema/chats";
import { api } from "../foundation/endpoints";
import type { OrganizeRequest } from "../model/conversations";
import type { ConversationView } from "../model/views";
import { storeChat, watchChat } from "../sync/storeChat";

/** How the person keeps the chat. */
type Marks = Pick<
  Conversation,
  "pinnedAt" | "archivedAt" | "markedUnread" | "favoriteAt" | "mutedUntil" | "notifyLevel" | "removedSeq"
>;

/** What it does to the marks that were there before. */
type Change = (before: Marks) => Partial<Marks>;

interface Asked {
  /** What the service last said, also to another device or before its answer got lost. */
  confirmed: Marks;
  /** Not answered yet, oldest first. */
  changes: Change[];
  stopWatching(): void;
}

/** By chat, while something is under way. */
const asked = new Map<string, Asked>();

export function organizeChat(conversationId: string, change: OrganizeRequest, meId: string) {
  const request = () => api.conversations.organize(conversationId, change);
  return keepChat(conversationId, (before) => marksAfter(change, before), request, meId);
}

/** Shows the change at once, and takes it back when the service refuses it. */
export async function keepChat(
  conversationId: string,
  change: Change,
  request: () => Promise<ConversationView>,
  meId: string,
) {
  const before = getConversation(db, conversationId);
  if (!before) return;
  const chat = asked.get(conversationId) ?? ask(conversationId, before);
  chat.changes.push(change);
  const shown = change(before);
  write(conversationId, shown);

  await request()
    .then((answer) => storeChat(answer, meId))
    .finally(() => {
      chat.changes = chat.changes.filter((other) => other !== change);
      if (chat.changes.length > 0) return;
      asked.delete(conversationId);
      chat.stopWatching();
    })
    .catch((error) => {
      takeBack(conversationId, shown, chat);
      throw error;
    });
}

function ask(conversationId: string, before: Marks): Asked {
  const chat: Asked = {
    confirmed: before,
    changes: [],
    stopWatching: watchChat(conversationId, () => {
      chat.confirmed = getConversation(db, conversationId) ?? chat.confirmed;
    }),
  };
  asked.set(conversationId, chat);
  return chat;
}

/**
 * Touches only what this change wrote, and only where nothing newer has come since: other changes, here or on another
 * device, may have been accepted in the meantime.
 */
function takeBack(conversationId: string, shown: Partial<Marks>, { confirmed, changes }: Asked) {
  const current = getConversation(db, conversationId);
  if (!current) return;
  const sound = { ...confirmed };
  for (const change of changes) Object.assign(sound, change(sound));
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
