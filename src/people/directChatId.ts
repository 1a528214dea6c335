import { db } from "../db/connection";
import { allMemberIds } from "../db/peopleQueries";
import { api } from "../foundation/endpoints";
import { msg } from "../foundation/i18n";
import { ourAnswer } from "../foundation/ourAnswer";
import { storeChat } from "../sync/storeChat";

/**
 * The chat with somebody, or with oneself, which the service makes when there is none. It must be theirs: in one with
 * somebody else, a stranger would read what is meant for a friend.
 */
export async function directChatId(userId: string, meId: string): Promise<string> {
  const chat = ourAnswer(await api.conversations.createDirect(userId), "members");
  const expected = [...new Set([userId, meId])];
  const people = new Set([...chat.members.map((member) => member.userId), ...allMemberIds(db, chat.id)]);
  const isTheirs = people.size === expected.length && expected.every((id) => people.has(id));
  if (chat.kind !== "direct" || !isTheirs) throw new Error(msg("Something went wrong"));
  storeChat(chat, meId);
  return chat.id;
}
