import { sql } from "drizzle-orm";
import type { OpaqueContent } from "../model/content";
import { attachmentsOf, type MediaRef, mediaOf, previewOf, type StoredAttachment } from "./contentMedia";
import type { AppDatabase } from "./handle";
import { messages } from "./schema/chats";

// What the messages of a chat hold besides words. Everywhere newest first, without deleted and hidden messages.

interface SharedItem {
  messageId: string;
  conversationId: string;
  senderId: string;
  /** When the service got it, or when it was written here. */
  at: number;
}

export interface SharedFile extends SharedItem {
  /** Among the files of its message, which may have one twice. */
  place: number;
  attachment: StoredAttachment;
}

export interface SharedMedia extends SharedFile {
  kind: "image" | "video";
}

export interface SharedLink extends SharedItem {
  /** As written. */
  url: string;
  /** Of the page, where the message has a card for just this link. */
  title: string | null;
  site: string;
}

/** How many photos and videos a chat has, and how many files. */
export function sharedCounts(db: AppDatabase, conversationId: string): { media: number; files: number } {
  // SQLite can't parse what is nested a thousand times; that must not break the page.
  return db.get(sql`
    select
      coalesce(sum(case when kind <> 'file' then length end), 0) as media,
      coalesce(sum(case when kind = 'file' then length end), 0) as files
    from (
      select kind, case when json_valid(content) then
        coalesce(json_array_length(content, '$.attachments'), 1) else 1 end as length
      from messages where conversation_id = ${conversationId} and ${HAS_FILES} and ${IS_SHOWN})`);
}

/** The limit counts messages, and an album is one of them. */
export function mediaIn(db: AppDatabase, conversationId: string, limit = 120): SharedMedia[] {
  return withFiles(db, conversationId, "<>", limit).map((file) => ({
    ...file,
    kind: file.kind === "video" ? "video" : "image",
  }));
}

export function filesIn(db: AppDatabase, conversationId: string, limit = 200): SharedFile[] {
  return withFiles(db, conversationId, "=", limit).map(({ kind: _, ...file }) => file);
}

/** Web addresses in the newest texts. */
export function linksIn(db: AppDatabase, conversationId: string, limit = 300): SharedLink[] {
  // The newest by their number, which an index has; within a chat that is their order in time.
  const rows = db.all<SharedRow>(sql`
    select * from (
      select ${SHARED_COLUMNS} from messages
      where conversation_id = ${conversationId} and kind = 'text' and ${IS_SHOWN}
      order by place desc, client_ts desc limit ${MOST_TEXTS})
    where content like '%http%' order by at desc`);
  const links: SharedLink[] = [];
  for (const { content: stored, kind: _, ...item } of rows) {
    const content = contentOf(stored);
    const preview = previewOf(content);
    for (const url of linksOf(content.text)) {
      const title = (preview?.url === url && preview.title) || null;
      links.push({ ...item, url, title, site: siteOf(url) });
      if (links.length === limit) return links;
    }
  }
  return links;
}

/** All files of each chat on the service, by the chat's id; those of hidden messages too. */
export function mediaByChat(db: AppDatabase): Map<string, MediaRef[]> {
  const rows = db.all<{ conversationId: string; content: string }>(sql`
    select conversation_id as conversationId, content from messages
    where deleted_at is null and (content like '%"attachments":%' or content like '%"image":%')`);
  const byChat = new Map<string, MediaRef[]>();
  for (const { conversationId, content } of rows) {
    const media = mediaOf(contentOf(content));
    if (media.length === 0) continue;
    const known = byChat.get(conversationId);
    if (known) known.push(...media);
    else byChat.set(conversationId, media);
  }
  return byChat;
}

/** Whose page it is, as people call it. */
export function siteOf(url: string): string {
  try {
    return new URL(url).hostname.replace(/^www\./, "");
  } catch {
    return url;
  }
}

const MOST_TEXTS = 2000;

const SHARED_COLUMNS = sql`
  id as messageId, conversation_id as conversationId, sender_id as senderId, kind, content,
  coalesce(server_ts, client_ts) as at`;
const IS_SHOWN = sql`deleted_at is null and hidden_locally = 0`;
/** As the index on them has it. */
const HAS_FILES = sql`kind in ('image', 'video', 'file')`;

interface SharedRow extends SharedItem {
  kind: string;
  /** As JSON. */
  content: string;
}

function withFiles(db: AppDatabase, conversationId: string, isFile: "=" | "<>", limit: number) {
  const rows = db.all<SharedRow>(sql`
    select ${SHARED_COLUMNS} from messages
    where conversation_id = ${conversationId} and ${HAS_FILES} and kind ${sql.raw(isFile)} 'file' and ${IS_SHOWN}
    order by at desc limit ${limit}`);
  return rows.flatMap(({ content, ...item }) =>
    attachmentsOf(contentOf(content)).map((attachment, place) => ({ ...item, attachment, place })),
  );
}

function contentOf(stored: string) {
  return messages.content.mapFromDriverValue(stored) as OpaqueContent;
}

/** Without what ends a sentence or a bracket around the link. */
const LINK = /\bhttps?:\/\/[^\s<>()]+[^\s<>().,;:!?'"]/gi;

function linksOf(text: unknown): Set<string> {
  return new Set(typeof text === "string" ? text.match(LINK) : null);
}
