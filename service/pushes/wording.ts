import { es } from "../../src/foundation/spanish";
import type { AppLanguage } from "../../src/model/account";
import { inEnglish, type Translate } from "../../src/model/translate";

/** The phone shows a push as it comes, so its words are in the device's language. */
export function translator(language: AppLanguage | null): Translate {
  return (text, values) => inEnglish(language === "es" ? (es[text] ?? text) : text, values);
}
