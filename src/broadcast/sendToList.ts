import { db } from "../db/connection";
import { getUser } from "../db/peopleQueries";
import { directChatWith } from "../db/sharedChats";
import { ApiError } from "../foundation/api";
import { t, tn } from "../foundation/i18n";
import { directChatId } from "../people/directChatId";
import { send, sendErrorIn } from "../sync/send";
import { toast } from "../ui/toast";
import { type BroadcastList, useBroadcastStore } from "./broadcastStore";

interface ReachedChats {
  /** In the order of the list. */
  chatIds: string[];
  /** How many people could not get a chat, or have a new security code that the person hasn't seen yet. */
  missed: number;
}

/** Sends an ordinary message into the chat with each. False when there was nobody to write to. */
export async function broadcastText(list: BroadcastList, text: string, meId: string): Promise<boolean> {
  const { chatIds, missed } = await chatsOfList(list, meId);
  const message = { kind: "text", content: { type: "text", text } } as const;
  const messageIds = send(
    chatIds.map((conversationId) => ({ conversationId, ...message })),
    meId,
  );
  return noteSent(list, text, chatIds.length, missed, messageIds);
}

/**
 * Passes over who is blocked or gone, and counts as missed whose code has changed; whoever has no chat with this person
 * yet gets one. Fails when that is why nobody can be reached.
 */
export async function chatsOfList({ userIds }: BroadcastList, meId: string): Promise<ReachedChats> {
  const chatIds: string[] = [];
  const failures: unknown[] = [];
  let held = 0;
  for (const userId of userIds) {
    const user = getUser(db, userId);
    if (!user || user.deleted || user.blocked || userId === meId) continue;
    const known = directChatWith(db, meId, userId)?.id;
    // Each question that nobody answers takes its whole time limit, and all the others would wait for it.
    const noAnswer = failures.find((error) => error instanceof ApiError && error.status === 0);
    if (!known && noAnswer) {
      failures.push(noAnswer);
      continue;
    }
    try {
      const chatId = known ?? (await startChat(userId, meId));
      if (sendErrorIn(db, chatId, meId)) held++;
      else chatIds.push(chatId);
    } catch (error) {
      failures.push(error);
    }
  }
  if (chatIds.length === 0 && failures.length > 0) throw failures[0];
  return { chatIds, missed: failures.length + held };
}

/** Keeps what went to a list, and says how many got it. False when nobody did. */
export function noteSent(
  list: BroadcastList,
  preview: string,
  chats: number,
  missed: number,
  messageIds: string[],
): boolean {
  if (chats === 0) {
    toast(t("Nobody on this list can get messages from you now"), "error");
    return false;
  }
  useBroadcastStore.getState().record({ listId: list.id, preview, at: Date.now(), chats, messageIds });
  const sent = tn(chats, "Sent to 1 chat", "Sent to {count} chats");
  if (missed === 0) toast(sent, "success");
  else
    toast(`${sent} · ${tn(missed, "1 person was not reached", "{count} people were not reached")}`, "error");
  return true;
}

async function startChat(userId: string, meId: string): Promise<string> {
  try {
    return await directChatId(userId, meId);
  } catch (error) {
    // Perhaps only the answer got lost: the socket brings the new chat, too.
    const chat = directChatWith(db, meId, userId);
    if (chat) return chat.id;
    throw error;
  }
}
