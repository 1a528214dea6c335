import type { Mention } from "./content";
import { isJsonObject } from "./json";
import { occurrenceFinder } from "./occurrences";
import { plainName } from "./plainName";
import { type LinkedRun, splitLinks } from "./textLinks";

export interface MentionCandidate extends Mention {
  username: string;
}

export interface RichRun extends LinkedRun {
  mention?: Mention;
}

export const MENTION_ALL: Mention = { userId: "00000000-0000-0000-0000-000000000000", name: "all" };

export const EVERYONE: MentionCandidate = { ...MENTION_ALL, username: "everyone" };

const MAX_QUERY_CHARS = 32;
const MAX_CANDIDATES = 5;

/** The mention being typed at the caret: where its at sign stands and what follows it. */
export function mentionQueryAt(text: string, caret: number): { start: number; query: string } | null {
  const beforeCaret = text.slice(0, Math.max(0, caret));
  const start = beforeCaret.lastIndexOf("@");
  if (start < 0 || !mayBeginAt(text, start)) return null;
  const query = beforeCaret.slice(start + 1);
  if (query.length > MAX_QUERY_CHARS || /\s/.test(query)) return null;
  return { start, query };
}

/**
 * Those whose username, or any word of whose name, begins with the query. Whoever types a letter means a person: to
 * call everyone by mistake would ring all phones.
 */
export function filterCandidates<Candidate extends MentionCandidate>(
  candidates: Candidate[],
  query: string,
  limit = MAX_CANDIDATES,
): Candidate[] {
  const wanted = plainName(query.trim());
  const fits = ({ username, name }: Candidate) =>
    [username, ...name.split(/\s+/)].some((word) => plainName(word).startsWith(wanted));
  const found = candidates.filter(fits);
  const isEveryone = ({ userId }: Candidate) => userId === MENTION_ALL.userId;
  const inOrder = wanted ? [...found.filter((one) => !isEveryone(one)), ...found.filter(isEveryone)] : found;
  return inOrder.slice(0, limit);
}

/** Puts the mention in place of what was typed for it. */
export function applyMention(text: string, caret: number, { userId, name }: Mention) {
  const typed = mentionQueryAt(text, caret);
  if (!typed) return null;
  const rest = text.slice(typed.start + 1 + typed.query.length);
  const inserted = /^\s/.test(rest) ? `@${name}` : `@${name} `;
  return {
    text: text.slice(0, typed.start) + inserted + rest,
    caret: typed.start + inserted.length,
    mention: { userId, name },
  };
}

/** Drops the mentions that were edited out of the text, and repeated ones. */
export function pruneMentions(text: string, mentions: Mention[]): Mention[] {
  const kept = new Map<string, Mention>();
  for (const mention of mentions) {
    if (!kept.has(mention.userId) && finderOf(mention)(text).length > 0) kept.set(mention.userId, mention);
  }
  return [...kept.values()];
}

/** The well-formed mentions of a content of any origin. */
export function mentionsOf(content: unknown): Mention[] {
  const mentions = isJsonObject(content) ? content.mentions : null;
  return Array.isArray(mentions) ? mentions.filter(isMention) : [];
}

export function mentionsMe(
  mention: Mention | null | undefined,
  myUserId: string | null | undefined,
): boolean {
  if (!mention || !myUserId) return false;
  return mention.userId === myUserId || mention.userId === MENTION_ALL.userId;
}

/** The text as plain runs and mentions. */
export function splitMentions(text: string, mentions: Mention[]): RichRun[] {
  return splitRun({ text, start: 0 }, longestFirst(mentions));
}

/** The text as plain runs, links and mentions; a name inside a link is part of the link. */
export function splitRich(text: string, mentions: Mention[]): RichRun[] {
  const runs = splitLinks(text);
  if (mentions.length === 0) return runs;
  const searches = longestFirst(mentions);
  return runs.flatMap((run) => (run.url === undefined ? splitRun(run, searches) : run));
}

interface MentionSearch {
  mention: Mention;
  find: (text: string) => number[];
}

/** "Ann Lee" has to be found before "Ann" takes the beginning of her name. */
function longestFirst(mentions: Mention[]): MentionSearch[] {
  return [...mentions]
    .sort((a, b) => b.name.length - a.name.length)
    .map((mention) => ({ mention, find: finderOf(mention) }));
}

function finderOf({ name }: Mention) {
  return occurrenceFinder(`@${name}`);
}

function splitRun(run: LinkedRun, searches: MentionSearch[]): RichRun[] {
  const { text } = run;
  if (!text.includes("@")) return [run];

  const found: { start: number; end: number; mention: Mention }[] = [];
  const isTaken = new Uint8Array(text.length);
  for (const { mention, find } of searches) {
    const length = mention.name.length + 1;
    for (const start of find(text)) {
      const end = start + length;
      // What was found so far is at least as long, so an overlap shows at one of the two ends.
      if (isTaken[start] || isTaken[end - 1] || !mayBeginAt(text, start)) continue;
      isTaken.fill(1, start, end);
      found.push({ start, end, mention });
    }
  }
  found.sort((a, b) => a.start - b.start);

  const runs: RichRun[] = [];
  const emit = (start: number, end: number, mention?: Mention) => {
    if (start === end) return;
    const part = { text: text.slice(start, end), start: run.start + start };
    runs.push(mention ? { ...part, mention } : part);
  };
  let plainFrom = 0;
  for (const { start, end, mention } of found) {
    emit(plainFrom, start);
    emit(start, end, mention);
    plainFrom = end;
  }
  emit(plainFrom, text.length);
  return runs;
}

/** After a letter, digit or dot an at sign belongs to an e-mail address; a marker may stand around a mention. */
function mayBeginAt(text: string, at: number): boolean {
  return at === 0 || /[\s*_~|]/.test(text[at - 1]);
}

function isMention(value: unknown): value is Mention {
  return (
    isJsonObject(value) &&
    typeof value.userId === "string" &&
    typeof value.name === "string" &&
    value.name !== ""
  );
}
