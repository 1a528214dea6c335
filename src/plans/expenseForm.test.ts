/*
 * Follows the form from typing to saving: the parts and the problem that a split gives, the limits
 * of the share buttons and the offered days, and whether a saved entry survives being opened
 * again. Most cases change a few fields of a new form, let `splitOf` work out the parts and, where
 * saving matters, pass both to `expenseFrom`.
 */
import { expect, test } from "vitest";
import { addDays } from "../foundation/rules/days";
import { LIMITS } from "../model/limits";
import {
  type ExpenseForm,
  expenseFrom,
  formOf,
  newExpense,
  offeredDays,
  splitOf,
  splitOrder,
  withShares,
  withToggled,
} from "./expenseForm";
import type { Expense } from "./planQueries";

const PEOPLE = ["me", "ana", "ben"];
const form = (changes: Partial<ExpenseForm>): ExpenseForm => ({ ...newExpense("me"), ...changes });
const dinner = form({ amountText: "10" });

// By shares, 1 + 1 + 2 makes four, so 1000 cents come to 250 a share and Ben bears 500. A typed
// "0" reads as null and gives no part, which is why "too little" lists two amounts: 1000 - 400 -
// 500 leaves 100.
test.each<[string, ExpenseForm, number[], string | null]>([
  ["equally, the odd cent to the first", dinner, [334, 333, 333], null],
  ["without one", withToggled(dinner, "me", PEOPLE), [500, 500], null],
  ["with nobody", form({ ...dinner, includedIds: [] }), [], "Split it with at least one person"],
  ["by shares", withShares(form({ ...dinner, splitMode: "shares" }), "ben", 1), [250, 250, 500], null],
  ["nothing typed yet", form({ ...dinner, splitMode: "amounts" }), [], "Split it with at least one person"],
  [
    "too little",
    form({ ...dinner, splitMode: "amounts", amountTexts: { me: "4", ana: "5", ben: "0" } }),
    [400, 500],
    "€1.00 left to split",
  ],
  [
    "too much",
    form({ ...dinner, splitMode: "amounts", amountTexts: { me: "6", ana: "5" } }),
    [600, 500],
    "€1.00 too much",
  ],
  ["a payment to nobody", form({ ...dinner, kind: "transfer" }), [], "Who got the money?"],
  [
    "a payment to oneself",
    form({ ...dinner, kind: "transfer", recipientId: "me" }),
    [1000],
    "Pick two different people",
  ],
  ["a payment", form({ ...dinner, kind: "transfer", recipientId: "ana" }), [1000], null],
])("10 euros split %s", (_what, typed, amounts, problem) => {
  const split = splitOf(typed, PEOPLE, "EUR");
  expect(split.parts.map(({ amountMinor }) => amountMinor)).toEqual(amounts);
  expect([split.problem, split.canSave]).toEqual([problem, problem === null]);
});

// An entry can hold more shares than the 20 that the buttons reach. From 50, less goes down by one
// as usual, but more gives min(20, 51), so 20.
test.each([
  [1, 1, 2],
  [20, 19, 20],
  [50, 49, 20], // of another version
])("from %i shares the buttons lead to %i and %i", (count, less, more) => {
  const shared = form({ splitMode: "shares", shares: { ana: count } });
  const after = (step: 1 | -1) => withShares(shared, "ana", step).shares.ana;
  expect([after(-1), after(1)]).toEqual([less, more]);
});

// The range runs from 30 days before the start, or a week before today if that is earlier, to 90
// days after the start or to today, whichever is later. The last two rows use the fallback around
// today, one for a range beyond 500 days and one for a missing start.
test.each([
  ["now", "2027-01-03", "2026-12-04", "2027-04-02"],
  ["in half a year", "2027-07-01", "2026-12-25", "2027-09-28"],
  ["half a year ago", "2026-07-01", "2026-06-01", "2027-01-01"],
  ["in another century", "2127-01-01", "2026-10-03", "2027-03-31"],
  ["on no day", null, "2026-10-03", "2027-03-31"],
])("today can be chosen for a plan that begins %s", (_when, startsOn, first, last) => {
  const { from, days } = offeredDays({ startsOn }, "2027-01-01");
  // `days` counts the first day too, so the last one is `days - 1` further on.
  expect([from, addDays(from, days - 1)]).toEqual([first, last]);
});

test("what the service would refuse can't be saved", () => {
  // Yen have no decimals, so the typed number is the stored amount and the limit can be tried to
  // the unit.
  const canSave = (amountText: string) => splitOf(form({ amountText }), PEOPLE, "JPY").canSave;
  const most = LIMITS.MAX_EXPENSE_MINOR;
  expect([canSave(""), canSave("0"), canSave(String(most)), canSave(String(most + 1))]).toEqual([
    ...[false, false, true, false],
  ]);
});

test("an entry that is opened and saved stays as it is, whoever does it", () => {
  const ids = { id: "x", planId: "p" };
  const shared = withShares(form({ amountText: "12.34", splitMode: "shares" }), "ana", 1);
  // These read as 850 and 50 and come back as "8.50" and "0.50": the texts change, the amounts
  // must not.
  const typed = form({ amountText: "9", splitMode: "amounts", amountTexts: { ana: "8,5", ben: ".5" } });
  for (const entry of [shared, typed, dinner, withToggled(dinner, "ben", PEOPLE)]) {
    const saved = expenseFrom(entry, splitOf(entry, PEOPLE, "EUR"), ids);
    // The cast is enough because `formOf` reads only fields that `expenseFrom` has written.
    const again = formOf(saved as Expense, "EUR");
    // Ben has himself at the top, and never heard of Ana.
    for (const seen of [PEOPLE, ["ben", "me"]]) {
      // `splitOrder` puts the stored parts first. Split in the order of `seen` alone, Ana's part
      // would be lost and odd cents could move to Ben.
      expect(expenseFrom(again, splitOf(again, splitOrder(saved, seen), "EUR"), ids)).toEqual(saved);
    }
  }
});

test("a payment takes nothing along from the expense that it began as", () => {
  const typed = form({ ...dinner, title: "Dinner", receiptBlobId: "r", splitMode: "shares" });
  // The form still holds the title, the receipt and the share mode; `expenseFrom` is what leaves
  // them out of a transfer.
  const payment: ExpenseForm = { ...typed, kind: "transfer", recipientId: "ana" };
  expect(expenseFrom(payment, splitOf(payment, PEOPLE, "EUR"), { id: "x", planId: "p" })).toMatchObject({
    ...{ title: "", splitMode: "amounts", category: null, receiptBlobId: null },
    parts: [{ userId: "ana", amountMinor: 1000 }],
  });
});
