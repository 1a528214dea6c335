/*
 * Checks the arithmetic of shared expenses: dividing an amount equally or by shares, adding
 * expenses up to balances, and proposing the payments that clear them. Exact figures are expected,
 * order included, because the rule for giving away left-over units is part of the result.
 */
import { describe, expect, test } from "vitest";
import { balancesOf, settleUp, splitByShares, splitEqually } from "./money";

const amounts = (parts: { amountMinor: number }[]) => parts.map((part) => part.amountMinor);
const people = (count: number) => Array.from({ length: count }, (_, index) => `p${index}`);

// 1000 among 3 has a base of 333 and one unit left, which goes to the first person.
test.each([
  [1000, 3, [334, 333, 333]],
  [2, 3, [1, 1, 0]],
  [5, 0, []],
])("%i among %i people", (amount, count, parts) => {
  expect(amounts(splitEqually(amount, people(count)))).toEqual(parts);
});

// By the shares 1, 5 and 1, 100 gives 14.29, 71.43 and 14.29. Rounding down leaves one unit, and
// the middle person lost the most. Equal losses keep the order of the list.
test.each([
  [1000, [1, 2], [333, 667]],
  [10, [1, 1, 1, 1], [3, 3, 2, 2]],
  [100, [1, 1, 1], [34, 33, 33]],
  [100, [1, 5, 1], [14, 72, 14]],
  [100, [0, 0], []],
])("%i by the shares %j", (amount, shares, parts) => {
  const entries = shares.map((share, index) => ({ userId: `p${index}`, shares: share }));
  expect(amounts(splitByShares(amount, entries))).toEqual(parts);
});

test("no split loses or invents a unit", () => {
  const sum = (parts: { amountMinor: number }[]) =>
    amounts(parts).reduce((total, amount) => total + amount, 0);
  for (let round = 1; round <= 500; round++) {
    // Computed from the round instead of drawn at random, so a failing round can be repeated.
    const amount = (round * 7_919_777_333) % 10_000_000_001;
    const users = people((round % 100) + 1);
    const entries = users.map((userId, index) => ({ userId, shares: ((round * (index + 3)) % 100) + 1 }));
    expect([sum(splitEqually(amount, users)), sum(splitByShares(amount, entries))]).toEqual([amount, amount]);
  }
});

describe("settling up", () => {
  // Equal amounts are settled by id: in the third case a is paid before b, and once d owes 50 like
  // c, c pays first.
  test.each([
    [{ a: 600, b: -300, c: -300 }, ["b>a 300", "c>a 300"]],
    [{ a: 500, b: 300, c: -450, d: -350 }, ["c>a 450", "d>b 300", "d>a 50"]],
    [{ d: -150, b: 100, a: 100, c: -50 }, ["d>a 100", "c>b 50", "d>b 50"]],
    [{ a: 100, b: -30 }, ["b>a 30"]],
    [{ a: 0, b: 0 }, []],
  ])("%j", (balances, payments) => {
    const proposed = settleUp(new Map(Object.entries(balances)));
    expect(proposed.map(({ from, to, amountMinor }) => `${from}>${to} ${amountMinor}`)).toEqual(payments);
  });

  test("ends when the proposed payments are recorded", () => {
    const dinner = { paidBy: "a", amountMinor: 1000, parts: splitEqually(1000, ["a", "b", "c"]) };
    const taxi = { paidBy: "b", amountMinor: 501, parts: splitEqually(501, ["c", "b"]) };
    // A payment is recorded as an expense paid by the debtor whose one part is the creditor, which
    // raises the first balance and lowers the second. Here c pays a 584 and b pays a 82.
    const transfers = settleUp(balancesOf([dinner, taxi])).map(({ from, to, amountMinor }) => ({
      paidBy: from,
      amountMinor,
      parts: [{ userId: to, amountMinor }],
    }));
    expect([...balancesOf([dinner, taxi, ...transfers])]).toEqual([
      ["a", 0],
      ["b", 0],
      ["c", 0],
    ]);
  });
});
