/*
 * Translates a message and keeps the result in the shared extras, where it is tied to the text it
 * was made from. A working entry goes in first, and the translation replaces it only if that very
 * entry is still there. A failure, or an answer that says nothing new, removes the entry and shows
 * a toast.
 */
import { t } from "../foundation/i18n";
import type { Translator } from "../platform/contracts";
import { device } from "../platform/device";
import { findTranslator } from "../platform/translator";
import { toast } from "../ui/toast";
import { baseLanguage, sameLanguage } from "./languageName";
import { type Translation, useMessageExtras } from "./messageExtras";

export function canTranslate(): boolean {
  return findTranslator() !== null;
}

/** Into the phone's language, on the phone itself. It is shown under the message. */
export async function translateMessage(messageId: string, text: string, translator = findTranslator()) {
  if (!translator) throw new Error("This device cannot translate");
  const { setTranslation } = useMessageExtras.getState();
  // Compared by identity below: a second start for the same message puts in another object, and
  // the first answer is then dropped.
  const running: Translation = { working: true, of: text };
  setTranslation(messageId, running);
  // A failure becomes null, so that it takes the same way out and clears the working entry.
  const result = await translate(translator, text).catch((error) => {
    console.warn("translate failed", typeof error?.code === "string" ? error.code : "unknown");
    toast(problemText(error), "error");
    return null;
  });
  // Hidden, signed out or begun anew meanwhile.
  if (useMessageExtras.getState().translations[messageId] !== running) return;
  // Null removes the entry.
  setTranslation(messageId, result && isOther(result) ? result : null);
  if (result && !isOther(result)) toast(t("This message is already in your language."));
}

async function translate(translator: Translator, of: string) {
  const to = translationTarget();
  const { text, from } = await translator.translate(of, to);
  // Without a usable text the original stands in, which isOther then takes for no translation.
  return { of, text: textOf(text) ?? of, from, to };
}

/** The first language that the person reads. */
function translationTarget(): string {
  // English where the phone names no language. A region is cut off.
  return baseLanguage(device.locales()[0]?.language ?? "en");
}

function textOf(answer: unknown): string | null {
  if (Array.isArray(answer)) return answer.join("\n");
  return typeof answer === "string" ? answer : null;
}

function isOther({ of, text, from, to }: { of: string; text: string; from: string | undefined; to: string }) {
  // With an unknown source language the texts alone decide: "Hola" and " Hola " are the same,
  // "Hola" and "Hello" are not.
  return !sameLanguage(from, to) && text.trim() !== of.trim();
}

function problemText(error: { code?: unknown }): string {
  if (error.code === "MODEL_DOWNLOAD_FAILED") {
    return t("Your phone couldn’t get what it needs to translate. Check your connection and try again.");
  }
  return t("Couldn’t translate this message.");
}
