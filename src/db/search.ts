import { sql } from "drizzle-orm";
import { mentionTexts } from "../model/contentRules";
import { stripFormatting } from "../model/formatting";
import { isJsonObject } from "../model/json";
import { shrinkFiles } from "./erasing";
import type { AppDatabase } from "./handle";

export interface SearchHit {
  messageId: string;
  conversationId: string;
  senderId: string;
  /** When the service got it, or when it was written here. */
  at: number;
  /** The found words stand between U+0001 and U+0002, "…" where text is cut off. */
  snippet: string;
}

interface SearchOptions {
  limit?: number;
  /** Chats to leave out. They take none of the limit away. */
  without?: ReadonlySet<string>;
}

/** Messages with a word beginning like each of the given ones, newest first. Emoji count as words. */
export function ftsSearch(
  db: AppDatabase,
  text: string,
  { limit = 50, without = new Set() }: SearchOptions = {},
): SearchHit[] {
  const signs = [...new Set(text.match(UNINDEXED)?.map((sign) => sign.replace(/\uFE0F$/, "")))];
  const terms = searchTerms(text.replace(UNINDEXED, " "));
  const search = { terms, signs, limit, without: JSON.stringify([...without]) };
  if (!terms) return signs.length > 0 ? hitsOfSigns(db, search) : [];
  // A letter is in nearly all messages, and to look at every hit takes long. What is rare has few.
  const recent = hitsSince(db, search, startOfRecent(db));
  return recent.length === limit ? recent : hitsSince(db, search, { at: 0, row: 0 });
}

const RECENT_MESSAGES = 2000;

/** The time from which on all of them are, and the first row that one of them has. */
function startOfRecent(db: AppDatabase): { at: number; row: number } {
  return db.get(sql`
    select coalesce(min(at), 0) as at, coalesce(min(id), 0) as row
    from (
      select coalesce(server_ts, client_ts) as at, rowid as id from messages
      where hidden_locally = 0 and deleted_at is null
      order by at desc limit ${RECENT_MESSAGES})`);
}

interface Search {
  terms: string;
  /** What the texts hold beside these words, as written. */
  signs: string[];
  limit: number;
  /** As JSON. */
  without: string;
}

function hitsSince(
  db: AppDatabase,
  { terms, signs, limit, without }: Search,
  { at, row }: { at: number; row: number },
): SearchHit[] {
  // The plus signs keep SQLite from looking up hits one by one, each of which would be a search of its own.
  return db.all(sql`
    with newest as materialized (
      select rowid as id, sender_id, coalesce(server_ts, client_ts) as at
      from messages
      where hidden_locally = 0 and deleted_at is null and coalesce(server_ts, client_ts) >= ${at}
        and +rowid in (
          select rowid from messages_fts where messages_fts match ${terms} and rowid >= ${row} and ${hasAll(signs)})
        and conversation_id not in (select value from json_each(${without}))
      order by at desc limit ${limit})
    select
      message_id as messageId, conversation_id as conversationId, sender_id as senderId, at,
      snippet(messages_fts, 2, char(1), char(2), '…', 12) as snippet
    from messages_fts join newest on newest.id = +messages_fts.rowid
    where messages_fts match ${terms} and messages_fts.rowid >= (select min(id) from newest)
    order by at desc`);
}

/** Reads all texts, which takes less time than to look up a letter. */
function hitsOfSigns(db: AppDatabase, { signs, limit, without }: Search): SearchHit[] {
  const hits = db.all<SearchHit>(sql`
    select
      message_id as messageId, messages.conversation_id as conversationId, sender_id as senderId,
      coalesce(server_ts, client_ts) as at, body as snippet
    from messages_fts cross join messages on messages.rowid = messages_fts.rowid
    where ${hasAll(signs)} and hidden_locally = 0 and deleted_at is null
      and messages.conversation_id not in (select value from json_each(${without}))
    order by at desc limit ${limit}`);
  return hits.map((hit) => ({ ...hit, snippet: excerptAround(hit.snippet, signs[0]) }));
}

function hasAll(signs: string[]) {
  if (signs.length === 0) return sql`true`;
  return sql`not exists (select 1 from json_each(${JSON.stringify(signs)}) where instr(body, value) = 0)`;
}

/** What follows is cut off by the screen. */
function excerptAround(body: string, sign: string): string {
  const start = body.indexOf(sign);
  const [end = ""] = REST_OF_EMOJI.exec(body.slice(start + sign.length, start + MOST_UNITS)) ?? [];
  const found = sign + end;
  const before = body.slice(Math.max(0, start - UNITS_BEFORE), start);
  return [
    start > UNITS_BEFORE ? `…${before.replace(/^\S*\s/, "")}` : before,
    `\u0001${found}\u0002`,
    body.slice(start + found.length, start + MOST_UNITS),
  ].join("");
}

const UNITS_BEFORE = 40;
const MOST_UNITS = 400;

const EMOJI = String.raw`\p{Regional_Indicator}{2}|\p{Extended_Pictographic}(?:\p{Emoji_Modifier}|\uFE0F|\u200D\p{Extended_Pictographic})*`;
/** In these, words stand side by side without a space: the index takes a whole sentence for one. */
const UNSPACED = String.raw`[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\u30FC\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}]+`;
const UNINDEXED = new RegExp(`${EMOJI}|${UNSPACED}`, "gu");
/** Found by a hand, a dark hand must stay whole. */
const REST_OF_EMOJI = /^(?:\p{Emoji_Modifier}|\uFE0F|\u200D\p{Extended_Pictographic})*/u;

/** What a message is found by, or null. */
export function searchableText(kind: string, content: unknown): string | null {
  const fields = isJsonObject(content) ? content : {};
  if (kind === "text" && typeof fields.text === "string") {
    return stripFormatting(fields.text, mentionTexts(content));
  }
  return typeof fields.caption === "string" && fields.caption !== "" ? stripFormatting(fields.caption) : null;
}

/** While the message's row is still there: it says which search row is meant. */
export function ftsRemove(db: AppDatabase, messageId: string) {
  db.run(sql`delete from messages_fts where rowid = (select rowid from messages where id = ${messageId})`);
}

/**
 * What each message, by its id, is found by from now on; null takes it out. Run it beside the messages' own change,
 * in one transaction. Nothing is written where the text is the same.
 */
export function ftsIndex(db: AppDatabase, bodies: ReadonlyMap<string, string | null>) {
  const removed = [...bodies].filter(([, body]) => body === null).map(([id]) => id);
  const remove = () =>
    db.run(sql`
      delete from messages_fts where rowid in (
        select messages.rowid from json_each(${JSON.stringify(removed)}) as given
        join messages on messages.id = given.value)`);
  if (removed.length > MANY) removeMany(db, remove);
  else if (removed.length > 0) remove();
  if (removed.length === bodies.size) return;
  db.run(sql`
    insert or replace into messages_fts (rowid, message_id, conversation_id, body)
    select messages.rowid, messages.id, messages.conversation_id, given.value ->> 1
    from json_each(${JSON.stringify([...bodies])}) as given
    join messages on messages.id = given.value ->> 0
    left join messages_fts on messages_fts.rowid = messages.rowid
    where given.value ->> 1 is not null and messages_fts.body is not given.value ->> 1`);
}

/** Quicker, but only for messages that were stored just now: it doesn't look for an older text. */
export function ftsAddNew(db: AppDatabase, bodies: ReadonlyMap<string, string | null>) {
  const found = [...bodies].filter(([, body]) => body !== null);
  if (found.length === 0) return;
  db.run(sql`
    insert or replace into messages_fts (rowid, message_id, conversation_id, body)
    select messages.rowid, messages.id, messages.conversation_id, given.value ->> 1
    from json_each(${JSON.stringify(found)}) as given
    join messages on messages.id = given.value ->> 0`);
}

/** For a wipe. */
export function ftsClear(db: AppDatabase) {
  removeMany(db, () => db.run(sql`delete from messages_fts`));
}

/**
 * Left alone, the index keeps the words of removed messages until it happens to be merged. The file remembers the
 * choice, so only the first start makes it. It also takes along what older versions of the app have left.
 */
export function eraseRemovedWords(db: AppDatabase) {
  const isChosen = sql`select 1 from messages_fts_config where k = 'secure-delete' and v = 1`;
  if (db.get(isChosen)) return;
  try {
    if (db.get(sql`select 1 from messages limit 1`)) {
      mergeIndex(db);
      shrinkFiles(db);
    }
    setErasing(db, 1);
  } catch {
    // On a full disk the chats can still be read. The next start chooses again.
  }
}

/** To erase the words of each message takes longer than to write the whole index anew, from about as many on. */
const MANY = 200;

function removeMany(db: AppDatabase, remove: () => void) {
  setErasing(db, 0);
  remove();
  mergeIndex(db);
  setErasing(db, 1);
}

function mergeIndex(db: AppDatabase) {
  db.run(sql`insert into messages_fts (messages_fts) values ('optimize')`);
}

function setErasing(db: AppDatabase, value: 0 | 1) {
  db.run(sql`insert into messages_fts (messages_fts, rank) values ('secure-delete', ${sql.raw(`${value}`)})`);
}

/** Each word in quotes, so that none is taken for search syntax. SQLite fails on U+0000; repeated words cost time. */
function searchTerms(text: string): string {
  const words = new Set(text.replaceAll("\0", "").split(/\s+/).filter(Boolean));
  return [...words].map((word) => `"${word.replaceAll('"', '""')}"*`).join(" ");
}
