import { eq } from "drizzle-orm";
import { create } from "zustand";
import { db } from "../db/connection";
import { kv } from "../db/schema/queues";
import { device } from "../platform/device";
import { setPageLanguage } from "../platform/pageLanguage";
import { LANGUAGES, type Language, language, setLanguage } from "./i18n";
import { LANGUAGE_KEY } from "./languageKey";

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

export const useLanguageStore = create<LanguageStore>()((set) => ({
  choice: initialChoice,
  epoch: 0,
  choose(choice) {
    saveChoice(choice);
    const before = language();
    apply(choice);
    set(({ epoch }) => ({ choice, epoch: language() === before ? epoch : epoch + 1 }));
  },
}));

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
  const shown = choice === "auto" ? phone.language : choice;
  setLanguage(shown, phone.language === shown ? phone.tag : null);
  setPageLanguage(shown);
}

/** The phone's own when the database did not open. */
function storedChoice(): LanguageChoice {
  try {
    const row = db.select({ value: kv.value }).from(kv).where(eq(kv.key, LANGUAGE_KEY)).get();
    return LANGUAGES.find((code) => code === row?.value) ?? "auto";
  } catch {
    return "auto";
  }
}

function saveChoice(choice: LanguageChoice) {
  if (choice === "auto") {
    db.delete(kv).where(eq(kv.key, LANGUAGE_KEY)).run();
    return;
  }
  const row = { key: LANGUAGE_KEY, value: choice };
  db.insert(kv).values(row).onConflictDoUpdate({ target: kv.key, set: row }).run();
}
