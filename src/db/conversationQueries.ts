import { eq, type SQL, sql } from "drizzle-orm";
import { t } from "../foundation/i18n";
import { MENTION_ALL } from "../model/content";
import { changesAt } from "./changeTimes";
import type { AppDatabase } from "./handle";
import type { Message } from "./messageQueries";
import { SHOWN_MEMBER_IDS, type User } from "./peopleQueries";
import { given, prepared } from "./prepared";
import { conversations } from "./schema/chats";

export type Conversation = typeof conversations.$inferSelect;
export type ChatFolder = "all" | "inbox" | "archived";

/** A chat as lists show it. It holds no more than they need: whole rows take twice the time. */
export interface ConversationSummary {
  conversation: Pick<
    Conversation,
    | "id"
    | "kind"
    | "name"
    | "avatarBlobId"
    | "noteToSelf"
    | "community"
    | "communityId"
    | "pinnedAt"
    | "archivedAt"
    | "favoriteAt"
    | "markedUnread"
    | "mutedUntil"
    | "notifyLevel"
  >;
  /** In ascending order. */
  memberIds: string[];
  lastMessage: Pick<
    Message,
    "id" | "senderId" | "kind" | "content" | "clientTs" | "serverTs" | "deletedAt"
  > | null;
  unread: number;
  mentionsMe: boolean;
}

/** Pinned chats first, then those where something happened last. */
export function listConversations(
  db: AppDatabase,
  myUserId: string,
  folder: ChatFolder = "all",
): ConversationSummary[] {
  const now = Date.now();
  const summaries = db.values<ChatRow>(chatRows(myUserId, folder)).map(summaryOf);
  for (const { conversation } of summaries) {
    if (conversation.mutedUntil === null) continue;
    if (conversation.mutedUntil > now) changesAt(conversation.mutedUntil);
    else conversation.mutedUntil = null;
  }
  return summaries;
}

/** The number on the app: muted chats add nothing, a chat marked unread by hand adds one. */
export function totalUnread(db: AppDatabase, myUserId: string): number {
  const now = Date.now();
  const { total, muteEndsAt } = db.get<{ total: number; muteEndsAt: number | null }>(sql`
    select
      coalesce(sum(case when muted_until > ${now} then 0
        else max(marked_unread, (select count(*) ${unreadMessages(myUserId)})) end), 0) as total,
      min(case when muted_until > ${now} then muted_until end) as muteEndsAt
    from conversations
    where ${IS_LISTED} and ${IS_IN.inbox}`);
  changesAt(muteEndsAt);
  return total;
}

/** How many chats are archived, and how many of them are unread, muted ones too. */
export function archiveSummary(db: AppDatabase, myUserId: string): { count: number; unread: number } {
  return db.get(sql`
    select
      count(*) as count,
      coalesce(sum(marked_unread or exists (select 1 ${unreadMessages(myUserId)})), 0) as unread
    from conversations
    where ${IS_LISTED} and ${IS_IN.archived}`);
}

export function getConversation(db: AppDatabase, conversationId: string): Conversation | undefined {
  return conversationById(db).get({ conversationId });
}

export function conversationTitle(
  conversation: Pick<Conversation, "kind" | "name" | "noteToSelf">,
  memberIds: readonly string[],
  usersById: ReadonlyMap<string, Pick<User, "displayName">>,
  myUserId: string,
): string {
  if (conversation.kind === "group") return conversation.name ?? t("Group");
  if (conversation.noteToSelf) return t("Note to self");
  const otherId = memberIds.find((id) => id !== myUserId);
  return (otherId !== undefined && usersById.get(otherId)?.displayName) || t("Chat");
}

const conversationById = prepared((db) =>
  db
    .select()
    .from(conversations)
    .where(eq(conversations.id, given("conversationId")))
    .prepare(),
);

/** One row of the chat list as SQLite gives it: yes and no as 1 and 0, lists and contents as JSON text. */
type ChatRow = [
  id: string,
  kind: Conversation["kind"],
  name: string | null,
  avatarBlobId: string | null,
  noteToSelf: number,
  community: number,
  communityId: string | null,
  pinnedAt: number | null,
  archivedAt: number | null,
  favoriteAt: number | null,
  markedUnread: number,
  mutedUntil: number | null,
  notifyLevel: Conversation["notifyLevel"],
  memberIds: string,
  unread: number,
  mentionsMe: number,
  // All null when the chat has no message.
  messageId: string,
  senderId: string,
  messageKind: Message["kind"],
  content: string | null,
  clientTs: number,
  serverTs: number | null,
  deletedAt: number | null,
];

/** By hand: for a thousand chats, the query builder's own reading of rows takes as long as the query. */
function summaryOf([
  id,
  kind,
  name,
  avatarBlobId,
  noteToSelf,
  community,
  communityId,
  pinnedAt,
  archivedAt,
  favoriteAt,
  markedUnread,
  mutedUntil,
  notifyLevel,
  memberIds,
  unread,
  mentionsMe,
  messageId,
  senderId,
  messageKind,
  content,
  clientTs,
  serverTs,
  deletedAt,
]: ChatRow): ConversationSummary {
  return {
    conversation: {
      ...{
        id,
        kind,
        name,
        avatarBlobId,
        communityId,
        pinnedAt,
        archivedAt,
        favoriteAt,
        mutedUntil,
        notifyLevel,
      },
      noteToSelf: noteToSelf === 1,
      community: community === 1,
      markedUnread: markedUnread === 1,
    },
    memberIds: JSON.parse(memberIds),
    lastMessage:
      content === null
        ? null
        : {
            ...{ id: messageId, senderId, kind: messageKind, clientTs, serverTs, deletedAt },
            content: JSON.parse(content),
          },
    unread,
    mentionsMe: mentionsMe === 1,
  };
}

function chatRows(myUserId: string, folder: ChatFolder): SQL {
  return sql`
    select
      conversations.id, conversations.kind, name, avatar_blob_id, note_to_self, community, community_id,
      pinned_at, archived_at, favorite_at, marked_unread, muted_until, notify_level,
      ${SHOWN_MEMBER_IDS},
      (select count(*) ${unreadMessages(myUserId)}),
      exists (select 1 ${unreadMessages(myUserId)} and ${mentions(myUserId)}),
      last.id, last.sender_id, last.kind, last.content, last.client_ts, last.server_ts, last.deleted_at
    from conversations
    left join messages as last on last.rowid = (
      select rowid from messages
      -- Cleared messages are all hidden; this spares looking at each.
      where conversation_id = conversations.id and ${ORDER_KEY} > +cleared_seq and hidden_locally = 0
      order by ${ORDER_KEY} desc, client_ts desc limit 1)
    left join conversation_members as me on me.conversation_id = conversations.id and me.user_id = ${myUserId}
    where ${IS_LISTED} and ${IS_IN[folder]}
    order by pinned_at desc, max(coalesce(last_message_at, created_at), coalesce(me.joined_at, 0)) desc`;
}

/** A message without a number is newer than all others. An index holds exactly this expression. */
const ORDER_KEY = sql.raw("coalesce(seq, 9007199254740991)");

const IS_IN: Record<ChatFolder, SQL> = {
  all: sql`true`,
  inbox: sql`archived_at is null`,
  archived: sql`archived_at is not null`,
};

/**
 * A chat taken off the list returns with its next message. The plus signs here and above keep a column's type out of
 * the comparison, without which the index would not serve.
 */
const IS_LISTED = sql`"left" = 0 and (removed_seq = 0 or exists (
  select 1 from messages
  where conversation_id = conversations.id and ${ORDER_KEY} > +removed_seq
    and hidden_locally = 0 and kind <> 'system'))`;

function unreadMessages(myUserId: string): SQL {
  return sql`
    from messages
    where conversation_id = conversations.id and seq > my_read_seq and sender_id <> ${myUserId}
      and kind not in ('system', 'call') and deleted_at is null and hidden_locally = 0`;
}

/**
 * Looks only into the mentions: a shared contact holds a user id as well. Most texts hold none and are not parsed;
 * one that SQLite cannot parse (it stops at a depth of 1000) must not break the list.
 */
function mentions(myUserId: string): SQL {
  const list = sql`json_extract(content, '$.mentions')`;
  const [me, everyone] = [myUserId, MENTION_ALL.userId].map((id) => `"userId":${JSON.stringify(id)}`);
  return sql`kind = 'text' and case when instr(content, '"userId"') and json_valid(content)
    then instr(${list}, ${me}) or instr(${list}, ${everyone}) end`;
}
