import { create } from "zustand";
import { db } from "../db/connection";
import { forgetNotes, note, noted } from "../db/notes";
import { device } from "../platform/device";
import { setPageLanguage } from "../platform/pageLanguage";
import { LANGUAGES, type Language, language, setLanguage } from "./i18n";
import { LANGUAGE_KEY } from "./languageKey";
import { fetchSpanish } from "./spanish";

/** "auto" follows the phone. */
export type LanguageChoice = Language | "auto";

interface LanguageStore {
  choice: LanguageChoice;
  /** Rises with each change of the language shown: the screens are then built anew. */
  epoch: number;
  choose(choice: LanguageChoice): void;
}

const initialChoice = storedChoice();
apply(initialChoice);
/** A page waits for them before it shows anything. */
export const firstTexts = textsOf(initialChoice);

export const useLanguageStore = create<LanguageStore>()((set, get) => ({
  choice: initialChoice,
  epoch: 0,
  choose(choice) {
    saveChoice(choice);
    set({ choice });
    const show = () => {
      if (get().choice !== choice) return; // another one was chosen meanwhile
      const before = language();
      apply(choice);
      if (language() !== before) set(({ epoch }) => ({ epoch: epoch + 1 }));
    };
    const texts = textsOf(choice);
    if (texts) void texts.then(show);
    else show();
  },
}));

export function languageOf(choice: LanguageChoice): Language {
  return choice === "auto" ? phoneLanguage().language : choice;
}

/** The first of the phone's languages that the app speaks. */
export function phoneLanguage(): { language: Language; tag: string | null } {
  try {
    for (const locale of device.locales()) {
      const spoken = LANGUAGES.find((code) => code === locale.language);
      if (spoken) return { language: spoken, tag: locale.tag };
    }
  } catch {
    // English will do.
  }
  return { language: "en", tag: null };
}

function apply(choice: LanguageChoice) {
  const phone = phoneLanguage();
  const shown = languageOf(choice);
  setLanguage(shown, phone.language === shown ? phone.tag : null);
  setPageLanguage(shown);
}

/** Undefined where they are there already. */
function textsOf(choice: LanguageChoice): Promise<void> | undefined {
  return languageOf(choice) === "es" ? fetchSpanish() : undefined;
}

/** The phone's own when the database did not open. */
function storedChoice(): LanguageChoice {
  try {
    const stored = noted(db, LANGUAGE_KEY);
    return LANGUAGES.find((code) => code === stored) ?? "auto";
  } catch {
    return "auto";
  }
}

function saveChoice(choice: LanguageChoice) {
  if (choice === "auto") forgetNotes(db, LANGUAGE_KEY);
  else note(db, LANGUAGE_KEY, choice);
}
