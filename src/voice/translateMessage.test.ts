/*
 * Tests what becomes of a translator's answer: a translation under the message, a toast, or
 * neither. Each case passes its own translator, so no platform one is needed. Results are read
 * from the shared store the way a view would, through translationIn. Language names are tested
 * along with it.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { useToastStore } from "../ui/toast";
import { languageName } from "./languageName";
import { translationIn, useMessageExtras } from "./messageExtras";
import { translateMessage } from "./translateMessage";

const ID = "m1";
const TEXT = "Hola";
/**
 * Used for its setters only. Translations are read from a fresh state, since this snapshot doesn't
 * change.
 */
const extras = useMessageExtras.getState();
const shown = (text = TEXT) =>
  translationIn(useMessageExtras.getState().translations, { id: ID, content: { text } });

beforeEach(() => {
  // The stores are shared by all tests here, so what one left behind has to go.
  extras.reset();
  useToastStore.getState().hide();
  vi.spyOn(console, "warn").mockReturnValue();
});

const ALREADY = "This message is already in your language.";
const NO_MODEL = "Your phone couldn’t get what it needs to translate. Check your connection and try again.";

// Lines that come as an array are joined. The original with other spaces, a source in the reader's
// language, or no text at all counts as already readable.
test.each([
  [{ text: "Hello", from: "es" }, "Hello", null],
  [{ text: ["Hello", "you"] }, "Hello\nyou", null],
  [{ text: " Hola " }, undefined, ALREADY],
  [{ text: "Howdy", from: "en-GB" }, undefined, ALREADY],
  [{ text: undefined, from: "es" }, undefined, ALREADY],
  [Object.assign(new Error(), { code: "MODEL_DOWNLOAD_FAILED" }), undefined, NO_MODEL],
  [new Error("Broken"), undefined, "Couldn’t translate this message."],
])("a translator that answers %j", async (answer, text, message) => {
  const translate = async () => {
    if (answer instanceof Error) throw answer;
    return answer as { text: unknown };
  };
  await translateMessage(ID, TEXT, { translate });
  expect([shown(), useToastStore.getState().message]).toEqual([
    text && expect.objectContaining({ text }),
    message,
  ]);
});

test("what was hidden or edited meanwhile stays without a translation", async () => {
  const answer = Promise.withResolvers<{ text: string }>();
  const translating = translateMessage(ID, TEXT, { translate: () => answer.promise });
  // The working entry is there before the translator has answered, but not for a text that differs
  // from the one it was begun with.
  expect([shown(), shown("Adiós")]).toEqual([{ working: true, of: TEXT }, undefined]);
  // Takes away the entry that the running translation compares with, so its answer is dropped.
  extras.setTranslation(ID, null);
  answer.resolve({ text: "Hello" });
  await translating;
  expect(shown()).toBeUndefined();
});

test("languages have their names, with or without a region", () => {
  // "fi" isn't in the table and gets its name from the platform. "xx" is unknown there, and "?" is
  // malformed.
  expect(["pt-BR", "PT_br", "fi", "xx", "?"].map((code) => languageName(code, "es"))).toEqual([
    ...["portugués", "portugués", "finés", null, null],
  ]);
});
