import type { ExpireSeconds } from "../../src/model/conversations";
import type { ConversationView, MemberView, PinView } from "../../src/model/views";
import type { Change } from "../Change";
import { messagesSeen } from "../messaging/history";
import { sharingReceipts } from "../people/receipts";
import { plansOf } from "../plans/planRows";
import type { Store } from "../store";
import { isoTime } from "../times";
import { type ChatRow, type MemberRow, onceMemberIn } from "./membership";
import { Sight } from "./sight";

/** A chat as one of its people sees it. */
export function conversationView(store: Store, chatId: string, viewerId: string): ConversationView {
  const { chat, member } = onceMemberIn(store, chatId, viewerId);
  const common: CommonView = member.view_when_left
    ? JSON.parse(member.view_when_left)
    : commonView(store, chat, member);
  const [lastMessage = null] = messagesSeen(store, member, 1);
  return {
    ...common,
    members: common.members.map((one) => (one.userId === viewerId ? memberView(member, true) : one)),
    lastMessage,
    pins: pinsSeen(store, member),
    mutedUntil: isoTime(member.muted_until),
    notifyLevel: member.notify_level ?? "all",
    pinnedAt: isoTime(member.pinned_at),
    archivedAt: isoTime(member.archived_at),
    favoriteAt: isoTime(member.favorite_at),
    markedUnread: member.marked_unread === 1,
    removedSeq: member.removed_seq,
    clearedSeq: member.cleared_seq,
  };
}

/** What the chat looks like when this person leaves. It stays so for them. */
export function viewAtLeaving(store: Store, chatId: string, userId: string): string {
  const { chat, member } = onceMemberIn(store, chatId, userId);
  return JSON.stringify(commonView(store, chat, member));
}

/** Sends each of these people the chat as they see it. */
export function tellOfChat(change: Change, chatId: string, userIds: string[]) {
  for (const userId of userIds) {
    const conversation = conversationView(change.store, chatId, userId);
    change.toUsers([userId], { type: "conversation.updated", conversation });
  }
}

type OwnSettings =
  | "lastMessage"
  | "pins"
  | "mutedUntil"
  | "notifyLevel"
  | "pinnedAt"
  | "archivedAt"
  | "favoriteAt"
  | "markedUnread"
  | "removedSeq"
  | "clearedSeq";
type CommonView = Omit<ConversationView, OwnSettings>;

function commonView(store: Store, chat: ChatRow, viewer: MemberRow): CommonView {
  return {
    id: chat.id,
    kind: chat.kind,
    name: chat.name,
    avatarBlobId: chat.avatar_blob_id,
    createdBy: chat.created_by,
    createdAt: isoTime(chat.created_at),
    updatedAt: isoTime(chat.updated_at),
    lastSeq: chat.last_seq,
    lastMessageAt: isoTime(chat.last_message_at),
    members: membersFor(store, viewer),
    expireSeconds: chat.expire_seconds as ExpireSeconds | null,
    plans: plansOf(store, chat.id),
    e2eeSince: isoTime(chat.e2ee_since),
    ...(chat.kind === "group" && {
      permissions: JSON.parse(chat.permissions),
      postMessages: chat.post_messages,
      welcome: chat.welcome,
      communityId: chat.community_id,
    }),
    ...(chat.variant && { [chat.variant]: true }),
  };
}

function membersFor(store: Store, viewer: MemberRow): MemberView[] {
  const rows = store.all<MemberRow>(
    "select * from members where conversation_id = ? order by joined_at, user_id",
    viewer.conversation_id,
  );
  const readers = sharingReceipts(
    store,
    viewer.user_id,
    rows.map((row) => row.user_id),
  );
  return rows.map((row) => memberView(row, readers.has(row.user_id)));
}

function memberView(row: MemberRow, showsReading: boolean): MemberView {
  return {
    userId: row.user_id,
    role: row.role,
    joinedAt: isoTime(row.joined_at),
    leftAt: isoTime(row.left_at),
    deliveredSeq: row.delivered_seq,
    readSeq: showsReading ? row.read_seq : null,
  };
}

function pinsSeen(store: Store, member: MemberRow): PinView[] {
  type PinRow = { message_id: string; pinned_by: string | null; pinned_at: number; seq: number };
  const pins = store.all<PinRow>(
    `select pins.*, seq from pins join messages on messages.id = message_id
     where pins.conversation_id = ? and pinned_at <= ? order by pinned_at, message_id`,
    member.conversation_id,
    member.left_at ?? Number.MAX_SAFE_INTEGER,
  );
  if (pins.length === 0) return [];
  const sight = new Sight(store, member.conversation_id, member.user_id);
  return pins
    .filter(({ seq }) => sight.sees(seq))
    .map((pin) => ({
      messageId: pin.message_id,
      pinnedBy: pin.pinned_by,
      pinnedAt: isoTime(pin.pinned_at),
    }));
}
