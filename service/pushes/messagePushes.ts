import { NIL_UUID } from "../../src/model/compat";
import { mentionedUserIds, previewText } from "../../src/model/contentRules";
import { allows } from "../../src/model/conversations";
import { isEncryptedContent } from "../../src/model/keys";
import type { Translate } from "../../src/model/translate";
import { publicUser } from "../accounts/users";
import type { Change } from "../Change";
import { type ChatRow, type MemberRow, memberRow } from "../chats/membership";
import { MESSAGES } from "../messages";
import type { MessageRow } from "../messaging/messageRows";
import type { Store } from "../store";
import { type Push, push, pushDevices } from "./pushes";
import { translator } from "./wording";

/** Tells everybody else in the chat who wants to know. */
export function pushMessage(change: Change, chat: ChatRow, message: MessageRow) {
  const content: unknown = JSON.parse(message.content);
  const senderName = publicUser(change.store, message.sender_id).displayName;
  const title = chat.name ?? senderName;

  for (const member of otherMembers(change.store, message)) {
    if (!wants(change, member, message, content)) continue;
    notify(change, member.user_id, message, (t) => {
      if (!isEncryptedContent(content)) {
        const preview = previewText(message.kind, content, t);
        const body = chat.kind === "group" ? `${senderName}: ${preview}` : preview;
        return spoken(message, title, body, allows(chat.post_messages, member.role));
      }
      // The phone opens the envelope and writes the notification.
      const data = {
        ...placeOf(message),
        senderId: message.sender_id,
        kind: message.kind,
        envelope: content,
        title,
        senderName,
        badge: unreadCount(change, member.user_id),
      };
      return { data };
    });
  }
}

/** `emoji` is null when only the people in the chat can read it. */
export function pushReaction(
  change: Change,
  chat: ChatRow,
  message: MessageRow,
  userId: string,
  emoji: string | null,
) {
  const { store } = change;
  const author = memberRow(store, chat.id, message.sender_id);
  if (author?.left_at !== null || author.user_id === userId || isMuted(author, change.now)) return;
  const wantsReactions = store.first(
    "select 1 from users where id = ? and settings ->> '$.reactionPushes'",
    author.user_id,
  );
  if (!wantsReactions) return;
  const name = publicUser(store, userId).displayName;
  notify(change, author.user_id, message, (t) => {
    const body = emoji ? t(MESSAGES.reactedWith, { name, emoji }) : t(MESSAGES.reacted, { name });
    return spoken(message, chat.name ?? name, body, allows(chat.post_messages, author.role));
  });
}

/** Takes a message back that phones may still show on their lock screens. */
export function pushGone(change: Change, message: MessageRow) {
  if (!isEncryptedContent(JSON.parse(message.content))) return;
  for (const { user_id } of otherMembers(change.store, message)) pushGoneTo(change, user_id, message.id);
}

export function pushGoneTo(change: Change, userId: string, messageId: string) {
  for (const device of pushDevices(change.store, userId)) {
    push(change, device, { data: { type: "message.gone", messageId } });
  }
}

/** Says on each device no more than may be read there. */
function notify(change: Change, userId: string, message: MessageRow, write: (t: Translate) => Push) {
  const showsPreviews = change.store.first(
    "select 1 from users where id = ? and settings ->> '$.pushPreviews'",
    userId,
  );
  for (const device of pushDevices(change.store, userId)) {
    const t = translator(device.language);
    const isLocked = JSON.parse(device.locked_chats).includes(message.conversation_id);
    if (device.parked) {
      const body = t(MESSAGES.newMessageFor, { username: device.username });
      push(change, device, { data: {}, body, channel: "messages" });
    } else if (isLocked || !showsPreviews) {
      const data = { ...placeOf(message), path: pathOf(message) };
      push(change, device, { data, body: t(MESSAGES.newMessage), channel: "messages" });
    } else {
      push(change, device, write(t));
    }
  }
}

function spoken(message: MessageRow, title: string, body: string, mayAnswer: boolean): Push {
  const data = { ...placeOf(message), path: pathOf(message) };
  return { data, title, body, category: mayAnswer ? "message" : "read-only", channel: "messages" };
}

function placeOf({ id, conversation_id, seq }: MessageRow) {
  return { conversationId: conversation_id, messageId: id, seq };
}

function pathOf(message: MessageRow) {
  return `/chat/${message.conversation_id}`;
}

function otherMembers(store: Store, message: MessageRow): MemberRow[] {
  return store.all<MemberRow>(
    "select * from members where conversation_id = ? and left_at is null and user_id <> ?",
    message.conversation_id,
    message.sender_id,
  );
}

function wants({ store, now }: Change, member: MemberRow, message: MessageRow, content: unknown): boolean {
  if (!isMuted(member, now)) return true;
  if (member.notify_level === "none") return false;
  const named: string[] = message.mentions ? JSON.parse(message.mentions) : mentionedUserIds(content);
  if (named.includes(member.user_id) || named.includes(NIL_UUID)) return true;
  const isOwn = "select 1 from messages where id = ? and sender_id = ?";
  return store.first(isOwn, message.reply_to_id, member.user_id) !== undefined;
}

function isMuted(member: MemberRow, now: number): boolean {
  return member.muted_until !== null && member.muted_until > now;
}

/** For the app's icon. Counting on would cost more than anybody reads there. */
function unreadCount({ store, now }: Change, userId: string): number {
  const row = store.first<{ count: number }>(
    `select count(*) as count from (
       select 1 from members join messages using (conversation_id) join spans using (conversation_id, user_id)
       where user_id = ? and left_at is null and archived_at is null and coalesce(muted_until, 0) <= ?
       and seq > max(read_seq, cleared_seq) and seq >= from_seq and (to_seq is null or seq <= to_seq)
       and sender_id <> user_id and kind <> 'call' and deleted_at is null limit 999
     )`,
    userId,
    now,
  );
  return row!.count;
}
