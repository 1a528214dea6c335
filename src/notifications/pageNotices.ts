import { chatNotifications } from "../db/chatNotifications";
import { getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { getMessage, type Message } from "../db/messageQueries";
import { getUser } from "../db/peopleQueries";
import { mentionsMe, mentionsOf } from "../model/mentions";
import type { ServerFrame } from "../model/serverFrames";
import type { SealedPush } from "./pushData";
import { pushedMessages } from "./pushedMessages";
import { type NotificationList, showSealedPush } from "./sealedNotifications";

/**
 * Pages get no pushes: what comes over their socket while the person looks elsewhere makes the same notifications, also
 * when a connection that was lost brings it late. The messages are stored by then.
 */
export async function noticeOf(frame: ServerFrame, db: AppDatabase, meId: string, list: NotificationList) {
  const events = frame.type === "event" ? [frame.event] : frame.type === "events" ? frame.events : [];
  const messages = events
    .flatMap((event) => (event.type === "message.new" ? (getMessage(db, event.message.id) ?? []) : []))
    .filter((message) => wantsNotice(db, message, meId));
  const pushes = messages.map((message) => pushOf(db, message, meId));
  const newest = pushes.pop();
  if (!newest) return;
  const open = ({ messageId }: SealedPush) => {
    const { content, undecryptable } = messages.find(({ id }) => id === messageId)!;
    return undecryptable ? null : content;
  };
  await showSealedPush(newest, list, { ...pushedMessages(db), open }, pushes);
}

function pushOf(db: AppDatabase, message: Message, meId: string): SealedPush {
  const { id: messageId, conversationId, senderId, kind, seq, content } = message;
  const chat = getConversation(db, conversationId);
  const senderName = getUser(db, senderId)?.displayName;
  return {
    ...{ to: meId, conversationId, messageId, senderId, kind, envelope: content, senderName },
    ...(seq !== null && { seq }),
    title: chat?.kind === "group" ? (chat.name ?? undefined) : senderName,
  };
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
