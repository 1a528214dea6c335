/*
 * Measures a plan full of expenses: how fast it opens, how many amounts are written when one more
 * expense arrives, and how evenly it scrolls. A friend's device fills the plan, and the page
 * belongs to the other person in the chat. The steps build on each other: the plan stays one short
 * of full while its opening is timed, then gets its last expense, and is still open when it is
 * scrolled.
 */
import type { Page } from "playwright-core";
import { signIn } from "../../e2e/testing/signIn";
import { addDays } from "../../src/foundation/rules/days";
import { uuidv7 } from "../../src/model/ids";
import { splitEqually } from "../../src/model/money";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { friendOnline, onStage, partOf, type Stage, scrollingGaps, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;
/**
 * Put on the window by one `evaluate` and awaited by a later one.
 */
declare const found: Promise<number>;

/** As many as a plan can have. */
const EXPENSES = 2000;
const ROUNDS = 7;
const FIRST_DAY = "2026-01-01";
const PER_DAY = 7;

/** The fullest plan there can be, on a phone's processor. */
export async function main() {
  await onStage(async (stage) => {
    const addExpense = await planOfFriend(stage);
    // Stops at 1999, which leaves room for the one that is added further down.
    for (let number = 1; number < EXPENSES; number++) addExpense(number);
    const page = await stage.phone("traveller");
    await signIn(page, stage.service.url, "p001");
    await page
      .getByRole("button", { name: /^Person 2/ })
      .first()
      .click();
    const banner = page.getByRole("button", { name: /Open the plan$/ });
    await banner.click();
    await expense(page, EXPENSES - 1).waitFor();
    await slowDown(page);

    const openings: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // The plan is open when a round begins, from the wait above or from the round before.
      await page.goBack();
      await page.waitForTimeout(1500);
      // Gives nothing back on purpose: if it returned the promise, `evaluate` would wait for a tap
      // that comes only after it.
      await page.evaluate(
        (label) => {
          const isThere = () => !!document.querySelector(`[aria-label^="${label}"]`)?.checkVisibility();
          Object.assign(window, { found: probes.msFromNext("pointerup", isThere) });
        },
        labelOf(EXPENSES - 1),
      );
      await banner.click();
      openings.push(await page.evaluate(() => found));
    }
    report({ name: `a plan with ${EXPENSES} expenses`, ms: partOf(openings, 0.5), limitMs: 400 });

    // Two in each row, and the two totals.
    const before = await page.evaluate(() => probes.amountsWritten());
    addExpense(EXPENSES);
    await expense(page, EXPENSES).waitFor();
    // Amounts written shortly after the button appears are counted too.
    await page.waitForTimeout(1000);
    const written = (await page.evaluate(() => probes.amountsWritten())) - before;
    console.log(`${"amounts written for one new expense".padEnd(48)}${String(written).padStart(9)}`);

    const gaps = await scrollingGaps(page);
    report({ name: `frame gap, 95 of 100, scrolling ${EXPENSES} expenses`, ...gaps, goal: 1.2 });
  });
}

/** Answers what adds an expense to it. */
async function planOfFriend(stage: Stage) {
  stage.service.controls!.seed({ people: 2, chats: 1, messages: 1 });
  const { friend, chatId } = await friendOnline(stage);
  const { members } = friend.received("snapshot")[0].conversations[0];
  const userIds = members.map(({ userId }) => userId);
  const planId = uuidv7();
  friend.request({
    ...{ type: "plan.save", id: planId, conversationId: chatId, title: "Around the world", emoji: "✈️" },
    ...{ cover: "city", currency: "EUR", startsOn: FIRST_DAY, endsOn: "2099-01-01" },
  });
  // With two people, expense 1999 is 2099 minor units, paid by `userIds[1]`, 285 days after the
  // first day. Expense 2000 falls on that same day.
  return (number: number) => {
    const amountMinor = 100 + number;
    friend.request({
      ...{ type: "expense.save", id: uuidv7(), planId, kind: "expense", title: `Expense ${number}` },
      ...{ amountMinor, paidBy: userIds[number % userIds.length], category: "food", receiptBlobId: null },
      ...{ splitMode: "equal", parts: splitEqually(amountMinor, userIds) },
      spentOn: addDays(FIRST_DAY, Math.floor(number / PER_DAY)),
    });
  };
}

function expense(page: Page, number: number) {
  return page.getByRole("button", { name: labelOf(number) });
}

/**
 * The comma closes the number, so that a search for expense 199 doesn't find expense 1999.
 */
function labelOf(number: number) {
  return `Expense ${number}, `;
}
