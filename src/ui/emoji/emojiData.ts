import categories from "rn-emoji-keyboard/src/assets/emojis.json";
import { msg } from "../../foundation/i18n";
import { MAX_RECENT_EMOJI } from "../../foundation/rules/reactionRules";
import { plainName } from "../../model/plainName";
import type { IconName } from "../Icon";

export interface EmojiRecord {
  emoji: string;
  /** In English. */
  name: string;
  toneEnabled?: boolean;
  keywords?: string[];
}

export interface EmojiSection {
  id: string;
  label: string;
  icon: IconName;
  emoji: EmojiRecord[];
}

/** In the order of the keyboard; the recent ones come before them. */
export const SECTIONS: EmojiSection[] = [
  section("smileys_emotion", msg("Smileys and emotion"), "happy-outline"),
  section("people_body", msg("People and body"), "body-outline"),
  section("animals_nature", msg("Animals and nature"), "paw-outline"),
  section("food_drink", msg("Food and drink"), "fast-food-outline"),
  section("travel_places", msg("Travel and places"), "airplane-outline"),
  section("activities", msg("Activities"), "football-outline"),
  section("objects", msg("Objects"), "bulb-outline"),
  section("symbols", msg("Symbols"), "heart-outline"),
  section("flags", msg("Flags"), "flag-outline"),
];

function section(id: string, label: string, icon: IconName): EmojiSection {
  return { id, label, icon, emoji: categories.find(({ title }) => title === id)?.data ?? [] };
}

export const TONES = ["🏻", "🏼", "🏽", "🏾", "🏿"];

/** The tone takes the place of the mark that asks for colours; in a joined emoji it belongs to the person in front. */
export function withTone(emoji: string, tone: string): string {
  return emoji.replace(/\uFE0F?(?=\u200D|$)/, tone);
}

/** One key for an emoji in all its tones; not for drawing, since it may have lost its colours. */
export function untoned(emoji: string): string {
  return emoji.replace(/\p{Emoji_Modifier}|\uFE0F/gu, "");
}

/** Without a tone, as the keyboard has it. */
export function plainEmoji(emoji: string): string {
  return byUntoned.get(untoned(emoji))?.emoji ?? emoji;
}

const byUntoned = new Map(
  SECTIONS.flatMap(({ emoji }) => emoji).map((record) => [untoned(record.emoji), record]),
);

/** Stored emoji as the keyboard shows them; of several tones of one, the first. */
export function recentRecords(stored: string[]): EmojiRecord[] {
  const byKind = new Map<string, EmojiRecord>();
  for (const emoji of stored) {
    const kind = untoned(emoji);
    if (!byKind.has(kind)) byKind.set(kind, recordOf(emoji));
  }
  return [...byKind.values()];
}

/** With its own tone, and the name that all its tones share. */
function recordOf(emoji: string): EmojiRecord {
  const known = byUntoned.get(untoned(emoji));
  return known ? { ...known, emoji } : { emoji, name: emoji };
}

export function withRecentEmoji(recent: string[], picked: string): string[] {
  const others = recent.filter((emoji) => untoned(emoji) !== untoned(picked));
  return [picked, ...others].slice(0, MAX_RECENT_EMOJI);
}

/** `wordsOf`: what else an emoji is found by, in another language. */
export function findEmoji(query: string, wordsOf: (emoji: string) => string[] = () => []): EmojiRecord[] {
  const wanted = plainName(query.trim());
  if (wanted === "") return [];
  const fits = ({ emoji, name, keywords = [] }: EmojiRecord) =>
    emoji === wanted ||
    [name, ...keywords, ...wordsOf(emoji)].some((word) => plainName(word).includes(wanted));
  return SECTIONS.flatMap(({ emoji }) => emoji.filter(fits));
}
