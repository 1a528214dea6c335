/*
 * Pins down which locale tag follows from the phone's list of languages and the user's choice, and
 * what a choice does to the database and the epoch. The phone is faked through `device.locales`,
 * which the store asks anew at each choice, so a test can change it after the store was made.
 */
import { afterEach, expect, test, vi } from "vitest";
import { db } from "../db/connection";
import { kv } from "../db/schema/queues";
import { device } from "../platform/device";
import { locale } from "./i18n";
import { useLanguageStore } from "./language";

const { choose } = useLanguageStore.getState();

function phoneSpeaks(...tags: string[]) {
  const locales = tags.map((tag) => ({ language: tag.slice(0, 2), tag }));
  vi.spyOn(device, "locales").mockReturnValue(locales);
}

afterEach(() => vi.restoreAllMocks());

// The first phone speaks Spanish before English, so "en" gives the default en-US and not its
// en-GB: a phone's tag counts only for the first language the app speaks.
test.each([
  [["fr-FR", "es-MX", "en-GB"], { auto: "es-MX", en: "en-US", es: "es-MX" }],
  [["fr-FR"], { auto: "en-US", en: "en-US", es: "es-ES" }],
])("on a phone that speaks %j", (tags, expected) => {
  phoneSpeaks(...tags);
  for (const [choice, tag] of Object.entries(expected)) {
    choose(choice as keyof typeof expected);
    expect(locale()).toBe(tag);
  }
});

test("keeps the choice, and counts only changes that show", () => {
  phoneSpeaks("en-US");
  choose("en");
  const { epoch } = useLanguageStore.getState();
  choose("es");
  expect(db.select().from(kv).all()).toEqual([{ key: "language", value: "es" }]);
  choose("en");
  choose("auto");
  // English to Spanish and back makes two. "auto" on an en-US phone still shows English and adds
  // none.
  expect(useLanguageStore.getState()).toMatchObject({ choice: "auto", epoch: epoch + 2 });
  // "auto" is kept as the absence of the row.
  expect(db.select().from(kv).all()).toEqual([]);
});
