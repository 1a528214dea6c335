import { CreateDirectRequest } from "../../src/model/conversations";
import { uuidv7 } from "../../src/model/ids";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";
import { conversationView, tellOfChat } from "./conversationView";
import { addChat, putMember } from "./newChats";
import { openSpan } from "./sight";

export const directChatEndpoints = [
  signedIn("POST /conversations/direct", CreateDirectRequest, (change, { userId }, { body }) => {
    const chatId = directChat(change, userId, body.userId);
    return conversationView(change.store, chatId, userId);
  }),
];

/** Two people have one chat, however often and from whichever side it is opened. With oneself: notes. */
export function directChat(change: Change, userId: string, otherId: string): string {
  const known = existingDirectChat(change.store, userId, otherId);
  if (known) return known;

  const other = change.store.first<{ deleted_at: number | null }>(
    "select deleted_at from users where id = ?",
    otherId,
  );
  if (!other) throw notFound();
  if (other.deleted_at !== null) throw new Failure("forbidden", MESSAGES.accountDeleted);
  const chatId = uuidv7(change.now);
  addChat(change, { id: chatId, kind: "direct", pair: pairOf(userId, otherId), created_by: userId });
  const people = [...new Set([userId, otherId])];
  for (const id of people) {
    putMember(change, chatId, id, "member");
    openSpan(change.store, chatId, id, 1);
  }
  tellOfChat(change, chatId, people);
  return chatId;
}

export function existingDirectChat(store: Store, userId: string, otherId: string): string | undefined {
  const pair = pairOf(userId, otherId);
  return store.first<{ id: string }>("select id from conversations where pair = ?", pair)?.id;
}

function pairOf(userId: string, otherId: string) {
  return [userId, otherId].sort().join();
}
