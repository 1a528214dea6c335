/*
 * Pins down how minor units are written as money, how typed text is read back into them, and which
 * currency and decimals apply, also for codes that the platform refuses.
 */
import { afterEach, expect, test } from "vitest";
import { setLanguage } from "../foundation/i18n";
import {
  COMMON_CURRENCIES,
  currencySymbol,
  defaultCurrency,
  formatMoney,
  minorDigits,
  parseMoney,
} from "./amounts";

// The language is shared state: without this, a test after the Spanish one would see its format.
afterEach(() => setLanguage("en"));

// "EURO" has four letters, which `Intl` refuses, so those rows take the fallback: 1250 / 100 with
// two decimals and the code behind. Zero gets no sign in either form.
test.each([
  [1250, "EUR", "€12.50", "+€12.50"],
  [-1250, "EUR", "-€12.50", "-€12.50"],
  [0, "EUR", "€0.00", "€0.00"],
  [1250, "JPY", "¥1,250", "+¥1,250"],
  [1250, "EURO", "12.50 EURO", "+12.50 EURO"],
  [-5, "EURO", "-0.05 EURO", "-0.05 EURO"],
])("%i %s reads %s", (amount, currency, plain, signed) => {
  expect([formatMoney(amount, currency), formatMoney(amount, currency, { sign: true })]).toEqual([
    plain,
    signed,
  ]);
});

test("amounts follow the language", () => {
  expect(formatMoney(1250, "EUR")).toBe("€12.50");
  setLanguage("es");
  expect(formatMoney(-1250, "EUR")).toMatch(/^-12,50\s€$/);
});

// "1.234" has three digits behind the separator, more than cents allow, so it means 1234 euros.
// Yen have no decimals, so "12.5" is read as 125. The last two rows lie on either side of the
// largest safe integer.
test.each([
  ["12", 1200, 12],
  ["12.5", 1250, 125],
  ["12,50 €", 1250, 1250],
  ["1.234,56", 123_456, 123_456],
  ["1,234.56", 123_456, 123_456],
  ["1.234", 123_400, 1234],
  ["1'234.5", 123_450, 12_345],
  [",5", 50, 5],
  ["0,05", 5, 5],
  ["12.", 1200, 12],
  ["12,50 Fr.", 1250, 1250],
  ["1.2.3", 1230, 123],
  ["−5", 500, 5],
  ["0", null, null],
  ["abc", null, null],
  [".,", null, null],
  ["90071992547409.91", 9_007_199_254_740_991, 9_007_199_254_740_991],
  ["90071992547409.92", null, null],
])("typing %s means %s cents or %s yen", (typed, cents, yen) => {
  expect([parseMoney(typed, "EUR"), parseMoney(typed, "JPY")]).toEqual([cents, yen]);
});

test("the region proposes a currency", () => {
  // "Hant" and "419" are not two letters and so are no region; "DE" is one, but has no entry in
  // the table and falls back to the euro.
  const tags = ["en-US", "en_gb", "es-MX", "zh-Hant-JP", "es-419", "de-DE", "en"];
  expect(tags.map((tag) => defaultCurrency(tag))).toEqual(["USD", "GBP", "MXN", "JPY", "EUR", "EUR", "EUR"]);
});

test("an amount is worth the same whatever the system says of its currency", () => {
  // Of these, systems have changed their minds.
  expect([formatMoney(5_000_000, "HUF"), formatMoney(5_000_000, "COP")]).toEqual([
    "HUF 50,000.00".replace(" ", "\u00a0"),
    "COP 50,000.00".replace(" ", "\u00a0"),
  ]);
  const digits = COMMON_CURRENCIES.filter((currency) => minorDigits(currency) !== 2);
  // "1.5" is padded to three decimals, hence 1500.
  expect([digits, minorDigits("KWD"), parseMoney("1.5", "KWD")]).toEqual([["JPY"], 3, 1500]);
});

test("a code that the platform refuses still works", () => {
  expect([currencySymbol("EUR"), currencySymbol("EURO"), minorDigits("EURO"), minorDigits("JPY")]).toEqual([
    "€",
    "EURO",
    2,
    0,
  ]);
});
