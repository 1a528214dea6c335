import { sql } from "drizzle-orm";
import { isJsonObject } from "../model/content";
import { mentionTexts } from "../model/contentRules";
import { stripFormatting } from "../model/formatting";
import type { AppDatabase } from "./handle";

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
  if (bodies.size === 0) return;
  const given = JSON.stringify([...bodies]);
  db.run(sql`
    delete from messages_fts where rowid in (
      select messages_fts.rowid
      from json_each(${given}) as given
      join messages on messages.id = given.value ->> 0
      join messages_fts on messages_fts.rowid = messages.rowid
      where messages_fts.body is not given.value ->> 1)`);
  db.run(sql`
    insert into messages_fts (rowid, message_id, conversation_id, body)
    select messages.rowid, messages.id, messages.conversation_id, given.value ->> 1
    from json_each(${given}) as given
    join messages on messages.id = given.value ->> 0
    left join messages_fts on messages_fts.rowid = messages.rowid
    where given.value ->> 1 is not null and messages_fts.rowid is null`);
}
