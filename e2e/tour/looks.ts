import spanish from "../../src/foundation/spanish.json";

export type Language = "english" | "spanish" | "long";

/** Who looks: changing either needs a fresh start of the app. */
export interface Reader {
  language: Language;
  letters: "normal" | "double";
}

/** What can change while the app runs. */
export interface Window {
  width: number;
  height: number;
  scheme: "light" | "dark";
}

export type Look = Reader & Window;

const SIZES = [
  { width: 360, height: 740 },
  { width: 412, height: 915 },
  { width: 740, height: 360 },
  { width: 1280, height: 800 },
];

export const ALL_LOOKS: Look[] = (["normal", "double"] as const).flatMap((letters) =>
  (["english", "spanish", "long"] as const).flatMap((language) =>
    SIZES.flatMap((size) =>
      (["light", "dark"] as const).map((scheme) => ({ language, letters, ...size, scheme })),
    ),
  ),
);

/** What most often goes wrong, in seconds. */
export const FEW_LOOKS: Look[] = [
  { language: "english", letters: "normal", width: 360, height: 740, scheme: "light" },
  { language: "english", letters: "normal", width: 1280, height: 800, scheme: "dark" },
  { language: "english", letters: "normal", width: 740, height: 360, scheme: "dark" },
  { language: "long", letters: "double", width: 360, height: 740, scheme: "light" },
];

export function lookName(look: Look): string {
  return partsOf(look).join(" ");
}

/** Those that words like "360", "dark" or "double" leave; other words don't matter. */
export function looksFor(words: string[]): Look[] {
  return ALL_LOOKS.filter((look) =>
    partsOf(look).every(
      (part, index) =>
        words.includes(part) || !ALL_LOOKS.some((other) => words.includes(partsOf(other)[index])),
    ),
  );
}

function partsOf({ language, letters, width, scheme }: Look) {
  return [String(width), scheme, language, letters];
}

/** For each text of the app one that is 40 % longer, as some languages are. It fills the Spanish catalogue's place. */
export const LONG_TEXTS = Object.fromEntries(Object.keys(spanish).map((text) => [text, lengthen(text)]));

const CATALOGUES: Record<Language, Record<string, string>> = {
  english: {},
  spanish,
  long: LONG_TEXTS,
};

/** What stands on the screen for an English text. */
export function textIn(language: Language, english: string): string {
  return CATALOGUES[language][english] ?? english.split("\u0004", 1)[0];
}

/** The English text behind a shown one, with values in it or not; null for what people wrote. */
export function englishFor(language: Language, shown: string): string | null {
  return patternsOf(language).find(({ pattern }) => pattern.test(shown))?.english ?? null;
}

const patterns = new Map<Language, { english: string; pattern: RegExp }[]>();

function patternsOf(language: Language) {
  const known = patterns.get(language);
  if (known) return known;
  const made = Object.keys(spanish)
    .map((english) => ({ english, parts: textIn(language, english).split(/\{\w+\}/) }))
    // "{name}: {text}" would fit whatever people write.
    .filter(({ parts }) => parts.length === 1 || /\p{L}{3}/u.test(parts.join(" ")))
    .sort((one, other) => one.parts.length - other.parts.length)
    .map(({ english, parts }) => ({
      english,
      pattern: new RegExp(`^${parts.map(escaped).join(".+")}$`, "s"),
    }));
  patterns.set(language, made);
  return made;
}

function escaped(text: string) {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
}

function lengthen(text: string): string {
  const [words] = text.split("\u0004", 1);
  let missing = Math.ceil(words.length * 0.4);
  const longer = words.replace(/\{\w+\}|[aeiou]/gi, (part) => {
    if (part.startsWith("{") || missing <= 0) return part;
    missing--;
    return part + part.toLowerCase();
  });
  return longer + "~".repeat(missing);
}
