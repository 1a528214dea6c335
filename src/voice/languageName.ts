/*
 * Reduces language codes to their bare first part and finds a name for them, in English or
 * Spanish. A code loses its region before it is compared or looked up, so "pt-BR" and "pt" count
 * as the same. The table answers first, and the platform's own data is asked only about what the
 * table lacks.
 */
import type { Language } from "../foundation/i18n";

/** Phones can't name them. In English, and in Spanish. */
const NAMES: Readonly<Record<string, Readonly<Record<Language, string>>>> = {
  ar: { en: "Arabic", es: "árabe" },
  ca: { en: "Catalan", es: "catalán" },
  de: { en: "German", es: "alemán" },
  el: { en: "Greek", es: "griego" },
  en: { en: "English", es: "inglés" },
  es: { en: "Spanish", es: "español" },
  eu: { en: "Basque", es: "euskera" },
  fr: { en: "French", es: "francés" },
  gl: { en: "Galician", es: "gallego" },
  he: { en: "Hebrew", es: "hebreo" },
  hi: { en: "Hindi", es: "hindi" },
  it: { en: "Italian", es: "italiano" },
  ja: { en: "Japanese", es: "japonés" },
  ko: { en: "Korean", es: "coreano" },
  nl: { en: "Dutch", es: "neerlandés" },
  pl: { en: "Polish", es: "polaco" },
  pt: { en: "Portuguese", es: "portugués" },
  ro: { en: "Romanian", es: "rumano" },
  ru: { en: "Russian", es: "ruso" },
  sv: { en: "Swedish", es: "sueco" },
  tr: { en: "Turkish", es: "turco" },
  uk: { en: "Ukrainian", es: "ucraniano" },
  zh: { en: "Chinese", es: "chino" },
};

/** Of "pt-BR" or "pt_BR", "pt". */
export function baseLanguage(code: string): string {
  // "PT_br" gives "pt", and an empty string stays empty.
  return code.split(/[-_]/, 1)[0].toLowerCase();
}

/** Nobody knows of an unknown one. */
export function sameLanguage(code: string | undefined, other: string): boolean {
  // An undefined or empty code matches nothing, not even another empty one.
  return Boolean(code) && baseLanguage(code!) === baseLanguage(other);
}

/** Null for a language without a name here. */
export function languageName(code: string, language: Language): string | null {
  const base = baseLanguage(code);
  // Only the table's own keys count, so a code such as "constructor" doesn't find what objects
  // inherit.
  return Object.hasOwn(NAMES, base) ? NAMES[base][language] : platformName(base, language);
}

function platformName(code: string, language: Language): string | null {
  try {
    // Throws on a malformed code such as "?", which ends as null below.
    const name = new Intl.DisplayNames([language], { type: "language" }).of(code);
    // For an unknown code the platform hands back the code itself: "xx" gives "xx", which is no
    // name.
    return name && name !== code ? name : null;
  } catch {
    return null; // not known there, or nothing is
  }
}
