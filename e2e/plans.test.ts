/*
 * Plays a group's shared costs on three pages: a plan, its expenses, changes made while one page
 * is offline, payments that settle the debts, and a plan whose currency changes. The pages are
 * shared by both tests, and the second one first loads the start pages anew to leave the plan of
 * the first. The helpers at the end carry the steps that repeat, and `addExpense` also checks that
 * its form starts empty and closes after saving.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { hold } from "./testing/hold";
import { confirm, press, row, startGroup } from "./testing/pages";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;
let cleo: Page;

beforeAll(async () => {
  app = await startApp();
  [ana, ben, cleo] = await Promise.all(["Ana", "Ben", "Cleo"].map(app.newcomer));
});
afterAll(() => app.close());

test("three people share a weekend's costs, one of them offline for half of it", async () => {
  await startGroup(ana, "Lisbon crew", "Ben", "Cleo");
  await press(ana, "Attach");
  await press(ana, "Plan & costs");
  await press(ana, "New plan");
  const name = ana.getByLabel("What's the plan?");
  await name.fill("Lisbon weekend");
  await ana.goBack();
  // The old form has to be gone first, or the next steps could act on it and not on the one opened
  // anew.
  await name.waitFor({ state: "detached" });
  await press(ana, "New plan"); // as it was left
  await press(ana, "Create plan");
  await addExpense(ana, "90", "Dinner", () => addReceipt(ana));
  await addExpense(ana, "5", "Mistake");
  for (const page of [ben, cleo]) {
    await row(page, "Lisbon crew").click();
    await page.getByRole("button", { name: /^Lisbon weekend, .* Open the plan$/ }).click();
    await entry(page, "Mistake, $5.00").waitFor();
  }

  await press(cleo, "Add expense"); // its page must have come before the connection goes
  await cleo.getByLabel("Amount in USD").waitFor();
  await cleo.goBack();
  await cleo.getByLabel("Amount in USD").waitFor({ state: "detached" });
  await cleo.context().setOffline(true);
  // One more share for the first person, Cleo, makes four shares of $10: two for her and one each
  // for Ana and Ben.
  await addExpense(cleo, "40", "Taxi", async () => {
    await cleo.getByRole("tab", { name: "Shares" }).click();
    await cleo.getByRole("button", { name: "One share more" }).first().click();
  });
  await entry(cleo, "Taxi, $40.00").waitFor();
  // While Cleo's taxi exists only on her page, Ben changes one entry and Ana deletes another. Once
  // she is back, all three changes have to hold together.
  await entry(ben, "Dinner, $90.00").click();
  await ben.getByLabel("Amount in USD").fill("120");
  await press(ben, "Save");
  await entry(ana, "Mistake, $5.00").click();
  await press(ana, "Delete");
  await confirm(ana, "Delete");
  await entry(ben, "Mistake, $5.00").waitFor({ state: "detached" });
  await cleo.context().setOffline(false);

  // Dinner for three, and of the taxi one half for Cleo and a quarter for each of the others.
  const people = [ana, ben, cleo];
  for (const page of people) {
    await entry(page, "Taxi, $40.00").waitFor();
    await entry(page, "Dinner, $120.00").waitFor();
    await page.getByRole("tab", { name: "Balances" }).click();
    // Ana paid 120 for dinner, which is 40 each: +80, -40, -40. Cleo paid the taxi, where she
    // bears 20 of the 40 herself: -10, -10, +20. Together that is +70 for Ana, -50 for Ben and -20
    // for Cleo, and the sum is zero.
    for (const balance of ["+$70.00", "-$50.00", "-$20.00"]) await page.getByText(balance).waitFor();
  }
  await press(ana, "Record that Ben paid you");
  await press(ana, "Record");
  // Both write the same payment down, Ana while Cleo is asked.
  await press(cleo, "Record that you paid Ana");
  await cleo.getByText("Record this payment?").waitFor();
  await press(ana, "Record that Cleo paid you");
  await press(ana, "Record");
  // Ana's record has reached Cleo while her own question is still open, so her "Record" now comes
  // for a debt that is already paid and must add nothing. A second payment of $20 would leave her
  // at +$20.
  await cleo.getByText("Everyone is even.").waitFor();
  await press(cleo, "Record");
  await cleo.getByText("Record this payment?").waitFor({ state: "detached" });
  for (const page of people) await page.getByText("Everyone is even.").waitFor();
  // Dinner, the taxi and one payment each from Ben and Cleo; the deleted mistake no longer counts.
  expect(await ben.getByRole("tab", { name: "Expenses 4" }).count()).toBe(1);
});

test("what was typed or paid in one currency never counts in another", async () => {
  await Promise.all([ana.goto(app.addressOf("ana")), ben.goto(app.addressOf("ben"))]);
  await startGroup(ana, "Tokyo crew", "Ben");
  await press(ana, "Attach");
  await press(ana, "Plan & costs");
  await press(ana, "New plan");
  await ana.getByLabel("What's the plan?").fill("Tokyo");
  await press(ana, "Create plan");
  await row(ben, "Tokyo crew").click();
  await ben.getByRole("button", { name: /^Tokyo, .* Open the plan$/ }).click();
  await press(ben, "Add expense");
  await ben.getByLabel("Amount in USD").fill("12.50");
  await chooseCurrency(ana, /JPY/);
  // The field's new label shows that the change has reached Ben. The 12.50 was meant in dollars,
  // so it must not stay as an amount in yen.
  expect(await ben.getByLabel("Amount in JPY").inputValue()).toBe("");

  // Ben saves in yen while Ana moves the plan on to euros. His expense arrives afterwards and has
  // to keep the currency in which it was written.
  await ben.context().setOffline(true);
  await ben.getByLabel("Amount in JPY").fill("3000");
  await ben.getByLabel("What was it?").fill("Taxi");
  await ben.getByRole("button", { name: "Add expense" }).last().click();
  await entry(ben, "Taxi, ¥3,000").waitFor();
  await chooseCurrency(ana, /EUR/);
  await addExpense(ana, "20", "Sushi", undefined, "EUR");
  await ben.context().setOffline(false);
  await entry(ben, "Sushi, €20.00").waitFor();
  await ana.goBack();
  // Half of Ana's €20 is owed to her, and half of Ben's ¥3,000 is owed by her. The two debts stand
  // side by side and are not set off against each other.
  for (const debt of ["You're owed €10.00", "You owe ¥1,500"]) await ana.getByText(debt).waitFor();
});

async function chooseCurrency(page: Page, name: RegExp) {
  await press(page, "Edit plan");
  await page.getByText(name).last().click();
  await press(page, "Save");
}

/**
 * `split` runs after amount and title are filled in and before saving, so it can change the shares
 * or attach something. `currency` has to be the plan's present one, since the amount field is
 * found by a label that names it.
 */
async function addExpense(
  page: Page,
  amount: string,
  title: string,
  split?: () => Promise<void>,
  currency = "USD",
) {
  const field = page.getByLabel(`Amount in ${currency}`);
  await press(page, "Add expense");
  expect(await field.inputValue()).toBe(""); // nothing is left of the one before, which was saved
  await field.fill(amount);
  await page.getByLabel("What was it?").fill(title);
  await split?.();
  // The button that opens the form has the same name, and the form's own comes last.
  const save = page.getByRole("button", { name: "Add expense" }).last();
  await save.dblclick(); // saves it once
  await field.waitFor({ state: "detached" });
}

/** Nothing is saved without it while it is on its way. */
async function addReceipt(page: Page) {
  // Set up before a photo is chosen, so that the upload can't slip through.
  const upload = await hold(page, "media");
  // Listening starts before the press, or the chooser could open unnoticed.
  const choosing = page.waitForEvent("filechooser");
  await press(page, "From photos");
  const buffer = await page.screenshot({ type: "jpeg" });
  await (await choosing).setFiles([{ name: "bill.jpg", mimeType: "image/jpeg", buffer }]);
  // From here on the upload is under way but unfinished, and only in that state does the disabled
  // button prove anything.
  await upload.isAsked;
  expect(await page.getByRole("button", { name: "Add expense" }).last().isDisabled()).toBe(true);
  await upload.release();
}

/**
 * The whole label has to match, amount included, so an entry whose amount changed is found only
 * under its new one.
 */
function entry(page: Page, name: string) {
  return page.getByRole("button", { name, exact: true });
}
