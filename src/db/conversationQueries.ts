import { eq, type SQL, sql } from "drizzle-orm";
import { alias } from "drizzle-orm/sqlite-core";
import { t } from "../foundation/i18n";
import { MENTION_ALL } from "../model/mentions";
import { oneOf } from "./batches";
import { changesAt } from "./changeTimes";
import type { AppDatabase } from "./handle";
import type { Message } from "./messageQueries";
import { SHOWN_MEMBER_IDS, type User } from "./peopleQueries";
import { given, prepared } from "./prepared";
import { rowReader } from "./rowReader";
import { conversations, messages } from "./schema/chats";

export type Conversation = typeof conversations.$inferSelect;
export type ChatFolder = "all" | "inbox" | "archived";

/** The rows of `kv` with what stands in a chat's composer, by the chat's id. */
export const DRAFT_KEY_PREFIX = "draft:";

const { id, kind, name, avatarBlobId, noteToSelf, community, communityId } = conversations;
const { pinnedAt, archivedAt, favoriteAt, markedUnread, mutedUntil, notifyLevel } = conversations;
const last = alias(messages, "last");

/** What lists show of a chat and of its last message. Reading whole rows takes twice the time. */
const CHAT_COLUMNS = {
  ...{ id, kind, name, avatarBlobId, noteToSelf, community, communityId },
  ...{ pinnedAt, archivedAt, favoriteAt, markedUnread, mutedUntil, notifyLevel },
};
const MESSAGE_COLUMNS = {
  ...{ id: last.id, senderId: last.senderId, kind: last.kind, content: last.content },
  ...{ clientTs: last.clientTs, serverTs: last.serverTs, deletedAt: last.deletedAt },
};

export interface ConversationSummary {
  conversation: Pick<Conversation, keyof typeof CHAT_COLUMNS>;
  /** In ascending order. */
  memberIds: string[];
  lastMessage: Pick<Message, keyof typeof MESSAGE_COLUMNS> | null;
  unread: number;
  mentionsMe: boolean;
  /** Something written here could not be sent, and the person hasn't decided yet what becomes of it. */
  hasFailed: boolean;
}

/** Pinned chats first, then those where something happened last. `limit` leaves out the later ones. */
export function listConversations(
  db: AppDatabase,
  myUserId: string,
  folder: ChatFolder = "all",
  limit: number | null = null,
): ConversationSummary[] {
  const now = Date.now();
  const summaries = db.values<ChatRow>(chatRows(myUserId, folder, limit)).map(summaryOf);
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

export function isAnyListed(db: AppDatabase, conversationIds: readonly string[]): boolean {
  if (conversationIds.length === 0) return false;
  const { isListed } = db.get<{ isListed: number }>(sql`
    select exists (select 1 from conversations
      where id in (select value from json_each(${JSON.stringify(conversationIds)})) and ${IS_LISTED}) as isListed`);
  return isListed === 1;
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
  const otherId = memberIds.find((memberId) => memberId !== myUserId);
  return (otherId === undefined ? undefined : usersById.get(otherId)?.displayName) ?? t("Chat");
}

/** What each of these chats is called, by its id. Those that this phone doesn't have are missing. */
export function chatTitles(
  db: AppDatabase,
  conversationIds: readonly string[],
  usersById: ReadonlyMap<string, Pick<User, "displayName">>,
  myUserId: string,
): Map<string, string> {
  const chats = db
    .select({ id, kind, name, noteToSelf, memberIds: SHOWN_MEMBER_IDS })
    .from(conversations)
    .where(oneOf(id, conversationIds))
    .all();
  return new Map(
    chats.map(({ memberIds, ...chat }) => [chat.id, conversationTitle(chat, memberIds, usersById, myUserId)]),
  );
}

const conversationById = prepared((db) =>
  db
    .select()
    .from(conversations)
    .where(eq(conversations.id, given("conversationId")))
    .prepare(),
);

type ChatRow = [
  memberIds: string,
  unread: number,
  mentionsMe: number,
  hasFailed: number,
  ...columns: unknown[],
];

const readChat = rowReader(CHAT_COLUMNS);
const readMessage = rowReader(MESSAGE_COLUMNS);

function summaryOf([memberIds, unread, mentionsMe, hasFailed, ...columns]: ChatRow): ConversationSummary {
  const messageColumns = columns.slice(Object.keys(CHAT_COLUMNS).length);
  const hasMessage = messageColumns[0] !== null;
  return {
    conversation: readChat(columns),
    memberIds: JSON.parse(memberIds),
    lastMessage: hasMessage ? readMessage(messageColumns) : null,
    unread,
    mentionsMe: mentionsMe === 1,
    hasFailed: hasFailed === 1,
  };
}

function chatRows(myUserId: string, folder: ChatFolder, limit: number | null): SQL {
  const joined = sql`
    left join conversation_members as me on me.conversation_id = conversations.id and me.user_id = ${myUserId}`;
  const order = sql`
    order by pinned_at desc, max(coalesce(last_message_at, created_at), coalesce(me.joined_at, 0)) desc`;
  // Chosen beforehand: what the rows say is worked out for each before they are put in order.
  const isWanted =
    limit === null
      ? sql`true`
      : sql`conversations.rowid in (
          select conversations.rowid from conversations ${joined}
          where ${IS_LISTED} and ${IS_IN[folder]} ${order} limit ${limit})`;
  return sql`
    select
      ${SHOWN_MEMBER_IDS},
      (select count(*) ${unreadMessages(myUserId)}),
      exists (select 1 ${unreadMessages(myUserId)} and ${mentions(myUserId)}),
      exists (select 1 from messages where conversation_id = conversations.id and seq is null
        and status = 'failed' and deleted_at is null and hidden_locally = 0),
      ${sql.join([...Object.values(CHAT_COLUMNS), ...Object.values(MESSAGE_COLUMNS)], sql`, `)}
    from conversations
    left join messages as last on last.rowid = (
      select rowid from messages
      -- Cleared messages are all hidden; this spares looking at each.
      where conversation_id = conversations.id and place > cleared_seq and hidden_locally = 0
      order by place desc, client_ts desc limit 1)
    ${joined}
    where ${isWanted} and ${IS_LISTED} and ${IS_IN[folder]}
    ${order}`;
}

const IS_IN: Record<ChatFolder, SQL> = {
  all: sql`true`,
  inbox: sql`archived_at is null`,
  archived: sql`archived_at is not null`,
};

/** A chat taken off the list returns with its next message. */
const IS_LISTED = sql`"left" = 0 and ${hasBeenWrittenIn()} and (removed_seq = 0 or exists (
  select 1 from messages
  where conversation_id = conversations.id and place > removed_seq
    and hidden_locally = 0 and kind <> 'system'))`;

/**
 * Whoever only looks in on somebody has no chat with them yet. It comes with the first message, also one that is begun
 * here or waits for its time, and while somebody can be followed there.
 */
function hasBeenWrittenIn(): SQL {
  return sql`(conversations.kind <> 'direct' or note_to_self or last_seq > 0
    or exists (select 1 from messages where conversation_id = conversations.id)
    or exists (select 1 from scheduled_messages where conversation_id = conversations.id)
    or exists (select 1 from live_shares where conversation_id = conversations.id)
    or exists (select 1 from kv where key = ${DRAFT_KEY_PREFIX} || conversations.id))`;
}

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
