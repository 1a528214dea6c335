import { language } from "../../foundation/i18n";
import { type EmojiRecord, untoned } from "./emojiData";

/** Each name, with the words that also find it. Empty until somebody reads Spanish. */
const spanish = new Map<string, string[]>();

/** Without them, English has to do. */
export async function loadEmojiNames() {
  if (language() !== "es" || spanish.size > 0) return;
  const names = await import("./spanishNames.json").catch(() => null);
  for (const [emoji, words] of Object.entries(names?.default ?? {})) spanish.set(emoji, words.split("|"));
}

export function emojiName({ emoji, name }: EmojiRecord): string {
  return (language() === "es" && spanish.get(untoned(emoji))?.[0]) || name;
}

export function spanishWords(emoji: string): string[] {
  return spanish.get(untoned(emoji)) ?? [];
}
