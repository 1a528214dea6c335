import type { ConversationKind, MemberRole, NotifyLevel, WhoCan } from "../../src/model/enumerations";
import { Failure, notFound } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";

export type ChatRow = {
  id: string;
  kind: ConversationKind;
  variant: "channel" | "community" | null;
  community_id: string | null;
  name: string | null;
  avatar_blob_id: string | null;
  welcome: string | null;
  invite_token: string | null;
  permissions: string;
  post_messages: WhoCan;
  expire_seconds: number | null;
  e2ee_since: number | null;
  created_by: string | null;
  created_at: number;
  updated_at: number;
  last_seq: number;
  last_message_at: number | null;
};

export type MemberRow = {
  conversation_id: string;
  user_id: string;
  role: MemberRole;
  joined_at: number;
  left_at: number | null;
  /** The chat as it was when this person left, which is how it stays for them. */
  view_when_left: string | null;
  delivered_seq: number;
  read_seq: number;
  muted_until: number | null;
  notify_level: NotifyLevel | null;
  pinned_at: number | null;
  archived_at: number | null;
  favorite_at: number | null;
  marked_unread: number;
  removed_seq: number;
  cleared_seq: number;
};

export type Membership = { chat: ChatRow; member: MemberRow };

/** The chat, for a person who is in it now. */
export function memberIn(store: Store, chatId: string, userId: string): Membership {
  const membership = onceMemberIn(store, chatId, userId);
  if (membership.member.left_at !== null) throw new Failure("forbidden", MESSAGES.leftChat);
  return membership;
}

/** Also for those who left: they keep what they had. */
export function onceMemberIn(store: Store, chatId: string, userId: string): Membership {
  const member = memberRow(store, chatId, userId);
  if (!member) throw notFound();
  return { chat: chatRow(store, chatId), member };
}

export function chatRow(store: Store, chatId: string): ChatRow {
  const chat = store.first<ChatRow>("select * from conversations where id = ?", chatId);
  if (!chat) throw notFound();
  return chat;
}

export function memberRow(store: Store, chatId: string, userId: string): MemberRow | undefined {
  return store.first<MemberRow>(
    "select * from members where conversation_id = ? and user_id = ?",
    chatId,
    userId,
  );
}

export function currentMemberIds(store: Store, chatId: string): string[] {
  return store
    .all<{ user_id: string }>(
      "select user_id from members where conversation_id = ? and left_at is null",
      chatId,
    )
    .map(({ user_id }) => user_id);
}
