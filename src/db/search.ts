import { sql } from "drizzle-orm";
import { mentionTexts } from "../model/contentRules";
import { stripFormatting } from "../model/formatting";
import { isJsonObject } from "../model/json";
import type { AppDatabase } from "./handle";

export interface SearchHit {
  messageId: string;
  conversationId: string;
  /** The found words stand between U+0001 and U+0002, "…" where text is cut off. */
  snippet: string;
}

/** Messages with a word beginning like each of the given ones, newest first. */
export function ftsSearch(db: AppDatabase, text: string, limit = 50): SearchHit[] {
  const terms = searchTerms(text);
  if (!terms) return [];
  // Snippets are dear, so they are cut for the newest hits only. The plus makes SQLite go through the hits once more
  // in place of one search for each of them.
  return db.all(sql`
    with newest as materialized (
      select messages.rowid as id, coalesce(server_ts, client_ts) as at
      from messages_fts join messages on messages.rowid = messages_fts.rowid
      where messages_fts match ${terms} and hidden_locally = 0 and deleted_at is null
      order by at desc limit ${limit})
    select
      message_id as messageId, conversation_id as conversationId,
      snippet(messages_fts, 2, char(1), char(2), '…', 12) as snippet
    from messages_fts join newest on newest.id = +messages_fts.rowid
    where messages_fts match ${terms}
    order by at desc`);
}

/** What a message is found by, or null. */
export function searchableText(kind: string, content: unknown): string | null {
  const fields = isJsonObject(content) ? content : {};
  if (kind === "text" && typeof fields.text === "string") {
    return stripFormatting(fields.text, mentionTexts(content));
  }
  return typeof fields.caption === "string" && fields.caption !== "" ? stripFormatting(fields.caption) : null;
}

/** Run it beside the message's own change, in one transaction. Nothing is written when the text is the same. */
export function ftsIndex(db: AppDatabase, messageId: string, conversationId: string, body: string) {
  const row = db.get<{ id: number; body: string | null } | undefined>(sql`
    select messages.rowid as id, messages_fts.body as body
    from messages left join messages_fts on messages_fts.rowid = messages.rowid
    where messages.id = ${messageId}`);
  if (!row || row.body === body) return;
  if (row.body !== null) db.run(sql`delete from messages_fts where rowid = ${row.id}`);
  db.run(sql`
    insert into messages_fts (rowid, message_id, conversation_id, body)
    values (${row.id}, ${messageId}, ${conversationId}, ${body})`);
}

/** While the message's row is still there: it says which search row is meant. */
export function ftsRemove(db: AppDatabase, messageId: string) {
  db.run(sql`delete from messages_fts where rowid = (select rowid from messages where id = ${messageId})`);
}

/** Both for many messages at once, by their ids. Null takes one out. */
export function ftsUpdate(db: AppDatabase, bodies: ReadonlyMap<string, string | null>) {
  const removed = [...bodies].filter(([, body]) => body === null).map(([id]) => id);
  if (removed.length > 0) {
    db.run(sql`
      delete from messages_fts where rowid in (
        select messages.rowid from json_each(${JSON.stringify(removed)}) as given
        join messages on messages.id = given.value)`);
  }
  if (removed.length === bodies.size) return;
  db.run(sql`
    insert or replace into messages_fts (rowid, message_id, conversation_id, body)
    select messages.rowid, messages.id, messages.conversation_id, given.value ->> 1
    from json_each(${JSON.stringify([...bodies])}) as given
    join messages on messages.id = given.value ->> 0
    left join messages_fts on messages_fts.rowid = messages.rowid
    where given.value ->> 1 is not null and messages_fts.body is not given.value ->> 1`);
}

/** For messages that were stored just now: `ftsUpdate` would look for the old text of each. */
export function ftsAdd(db: AppDatabase, bodies: ReadonlyMap<string, string | null>) {
  const found = [...bodies].filter(([, body]) => body !== null);
  if (found.length === 0) return;
  db.run(sql`
    insert or replace into messages_fts (rowid, message_id, conversation_id, body)
    select messages.rowid, messages.id, messages.conversation_id, given.value ->> 1
    from json_each(${JSON.stringify(found)}) as given
    join messages on messages.id = given.value ->> 0`);
}

/** Each word in quotes, so that none is taken for search syntax. SQLite fails on U+0000; repeated words cost time. */
function searchTerms(text: string): string {
  const words = new Set(text.replaceAll("\0", "").split(/\s+/).filter(Boolean));
  return [...words].map((word) => `"${word.replaceAll('"', '""')}"*`).join(" ");
}
