import { isTranslationSupported, onTranslateTask } from "@bsky.app/expo-translate-text";
import type { Translator } from "./contracts";

const translator: Translator = {
  async translate(input, targetLangCode) {
    const { translatedTexts, sourceLanguage } = await onTranslateTask({ input, targetLangCode });
    return { text: translatedTexts, from: sourceLanguage ?? undefined };
  },
};

let isThere: boolean | undefined;

export function findTranslator(): Translator | null {
  // Phones without Google's services have none. To ask takes a while, so it is done once, and not at the start.
  isThere ??= isTranslationSupported();
  return isThere ? translator : null;
}
