import type { BroadcastList } from "../../broadcast/broadcastStore";
import { chatsOfList, noteSent } from "../../broadcast/sendToList";
import { t } from "../../foundation/i18n";
import { previewText } from "../../model/contentRules";
import { canTakeFiles, copyInto, type Forwarded } from "./forwarding";

/** Into each person's own chat; one that fails keeps nobody else from it. False when nobody got anything. */
export async function copyToList(messages: readonly Forwarded[], list: BroadcastList, meId: string) {
  const { chatIds, missed } = await chatsOfList(list, meId);
  const failures: unknown[] = [];
  let sent = 0;
  for (const chatId of chatIds) {
    try {
      if (!(await canTakeFiles(chatId, messages))) continue;
      await copyInto(messages, chatId);
      sent++;
    } catch (error) {
      failures.push(error);
    }
  }
  if (sent === 0 && failures.length > 0) throw failures[0];
  const [{ kind, content }] = messages;
  return noteSent(list, previewText(kind, content, t), sent, missed + failures.length);
}
