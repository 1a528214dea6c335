import { chatNotifications } from "../db/chatNotifications";
import { getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { getMessage, type Message } from "../db/messageQueries";
import { getUser } from "../db/peopleQueries";
import { mentionsMe, mentionsOf } from "../model/mentions";
import type { ServerFrame } from "../model/serverFrames";
import { pushedMessages } from "./pushedMessages";
import { type NotificationList, showSealedPush } from "./sealedNotifications";

/**
 * Pages get no pushes: what comes over their socket while the person looks elsewhere makes the same notifications.
 * The message is stored by then.
 */
export async function noticeOf(frame: ServerFrame, db: AppDatabase, meId: string, list: NotificationList) {
  if (frame.type !== "event" || frame.event.type !== "message.new") return;
  const message = getMessage(db, frame.event.message.id);
  if (!message || !wantsNotice(db, message, meId)) return;

  const { id: messageId, conversationId, senderId, kind, seq, content, undecryptable } = message;
  const chat = getConversation(db, conversationId);
  const senderName = getUser(db, senderId)?.displayName;
  const push = {
    ...{ to: meId, conversationId, messageId, senderId, kind, envelope: content, senderName },
    ...(seq !== null && { seq }),
    title: chat?.kind === "group" ? (chat.name ?? undefined) : senderName,
  };
  const open = () => (undecryptable ? null : content);
  await showSealedPush(push, list, { ...pushedMessages(db), open });
}

/** As the service decides it for phones. */
function wantsNotice(db: AppDatabase, message: Message, meId: string): boolean {
  const { conversationId, senderId, kind, content, replyToId } = message;
  if (senderId === meId || kind === "system" || kind === "call") return false;
  const { level } = chatNotifications(db, conversationId);
  if (level !== "mentions") return level === "all";
  const isAnswer = replyToId !== null && getMessage(db, replyToId)?.senderId === meId;
  return isAnswer || mentionsOf(content).some((mention) => mentionsMe(mention, meId));
}
