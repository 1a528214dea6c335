import { inOwnWords } from "../platform/ownWords";
import { es } from "./spanish";

/** English texts are the keys, so only the other languages need a catalogue. */
export const LANGUAGES = ["en", "es"] as const;
export type Language = (typeof LANGUAGES)[number];
type TextValues = Record<string, string | number>;

const CATALOGUES: Record<Language, Record<string, string> | null> = { en: null, es };
const DEFAULT_TAGS: Record<Language, string> = { en: "en-US", es: "es-ES" };

/** Stands between an English text and a note that tells two uses of it apart. */
const CONTEXT_MARK = "\u0004";

let currentLanguage: Language = "en";
let currentTag = DEFAULT_TAGS.en;

/** The text in the current language. Call it when the text is shown, never while a module loads. */
export function t(key: string, values?: TextValues): string {
  const text = lookUp(key);
  return values ? fill(text, values) : text;
}

/** `one` for exactly 1, else `other`; both may show the number as "{count}". */
export function tn(count: number, one: string, other: string, values?: TextValues): string {
  return fill(lookUp(count === 1 ? one : other), { count, ...values });
}

/** Marks an English text that is kept as data and goes through `t` only when it is shown. */
export function msg<Key extends string>(key: Key): Key {
  return key;
}

export function language(): Language {
  return currentLanguage;
}

/** The tag that dates, times, numbers and amounts are formatted with. */
export function locale(): string {
  return currentTag;
}

/** Only the language store calls this: it also tells the screens and the call service. */
export function setLanguage(next: Language, phoneTag?: string | null) {
  currentLanguage = next;
  currentTag = phoneTag?.toLowerCase().startsWith(next) ? phoneTag : DEFAULT_TAGS[next];
}

function lookUp(key: string): string {
  const catalogue = CATALOGUES[currentLanguage];
  const isKnown = catalogue && Object.hasOwn(catalogue, key);
  return inOwnWords(isKnown ? catalogue[key] : key.split(CONTEXT_MARK, 1)[0]);
}

function fill(text: string, values: TextValues): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}
