/*
 * Checks lookup, placeholders, plurals and the choice of locale against a small made-up Spanish
 * dictionary, so the real translations can change freely.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { locale, setLanguage, t, tn } from "./i18n";

vi.mock("./spanish", () => ({
  es: {
    All: "Todo",
    "All\u0004chat filter": "Todos",
    "Pinned {value}": "{value} fijado",
    "1 photo": "1 foto",
    "{count} photos": "{count} fotos",
  },
}));

describe("in Spanish", () => {
  beforeEach(() => setLanguage("es"));
  afterEach(() => setLanguage("en"));

  test.each([
    [() => t("All"), "Todo"],
    [() => t("All\u0004chat filter"), "Todos"],
    [() => t("Unread\u0004chat filter"), "Unread"],
    [() => t("constructor"), "constructor"],
    [() => t("Pinned {value}"), "{value} fijado"],
    [() => t("Pinned {value}", { value: "{value} $&" }), "{value} $& fijado"],
    [() => t("Pinned {value}", {}), "{value} fijado"],
    [() => tn(1, "1 photo", "{count} photos"), "1 foto"],
    [() => tn(0, "1 photo", "{count} photos"), "0 fotos"],
    [() => tn(1.5, "1 photo", "{count} photos", { count: "1,5" }), "1,5 fotos"],
  ])("%s", (show, shown) => {
    // "constructor" must not find an inherited object property, and "$&" must not act as a
    // replacement pattern.
    expect(show()).toBe(shown);
  });
});

test.each([
  ["es", "es-MX", "es-MX"],
  ["es", "ES-mx", "ES-mx"],
  ["en", "es-MX", "en-US"],
  ["es", null, "es-ES"],
] as const)("formats %s on a phone set to %s as %s", (language, phoneTag, tag) => {
  // The phone's tag is used only if its language matches the chosen one, whatever its case.
  setLanguage(language, phoneTag);
  expect(locale()).toBe(tag);
});
