import type { BroadcastList } from "../../broadcast/broadcastStore";
import { chatsOfList, noteSent } from "../../broadcast/sendToList";
import { t } from "../../foundation/i18n";
import { previewText } from "../../model/contentRules";
import type { OutgoingMessage } from "../../sync/outgoing/sending";
import { send } from "../../sync/send";
import { canTakeFiles, copiesFor, type Forwarded } from "./forwarding";

/**
 * Into each person's own chat. False when nobody can get it. All goes out at the end: after a failure on the way nobody
 * has it, and another try brings it to nobody twice.
 */
export async function copyToList(messages: readonly Forwarded[], list: BroadcastList, meId: string) {
  const { chatIds, missed } = await chatsOfList(list, meId);
  const copies: OutgoingMessage[] = [];
  for (const chatId of chatIds) {
    if (await canTakeFiles(chatId, messages)) copies.push(...(await copiesFor(messages, chatId)));
  }
  const messageIds = send(copies, meId);
  const chats = copies.length / messages.length;
  const [{ kind, content }] = messages;
  return noteSent(list, previewText(kind, content, t), chats, missed + chatIds.length - chats, messageIds);
}
