import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { confirm, press, say, startChat } from "./testing/pages";
import { register, signInAgain } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;
let tablet: Page;

beforeAll(async () => {
  app = await startApp();
  ana = await app.openPhone("ana");
  ben = await app.openPhone("ben");
  const [phrase] = await Promise.all([
    register(ana, app.addressOf("ana"), "Ana"),
    register(ben, app.addressOf("ben"), "Ben"),
  ]);
  tablet = await app.openPhone("ana-tablet");
  await signInAgain(tablet, app.addressOf("ana-tablet"), "ana", phrase);

  await startChat(ana, "Ben");
  await say(ana, "Let's see");
  await ben.getByRole("button", { name: /^Ana/ }).first().click();
  await tablet.getByRole("button", { name: /^Ben/ }).first().click();
});
afterAll(() => app.close());

test("a poll is asked once, put right, counted alike everywhere, and ended", async () => {
  await startPoll(ana, "Where do we eet?", ["Pizza", "Tacos"]);
  await ana.getByRole("button", { name: "Send poll" }).dblclick();
  await ben.getByRole("button", { name: "Pizza, 0 votes" }).dblclick();
  await press(tablet, "Pizza, 1 vote");
  await press(ana, "Tacos, 0 votes"); // the other device has voted already
  for (const page of [ana, ben, tablet]) {
    await page.getByRole("button", { name: "Pizza, 1 vote" }).waitFor();
    await page.getByRole("button", { name: "Tacos, 1 vote" }).waitFor();
    expect(await page.getByText("Where do we eet?").count()).toBe(1);
  }

  await chooseFor(ana, "Where do we eet?", "Edit question");
  await ana.getByLabel("Question").fill("Where do we eat?");
  await press(ana, "Save question");
  await ben.getByText("Where do we eat?").waitFor();

  await chooseFor(ana, "Where do we eat?", "End poll");
  await confirm(ana, "End poll");
  await ben.getByText("2 people voted · Voting ended · See votes").click();
  await expect
    .poll(() => ben.getByRole("dialog").innerText())
    .toMatch(/Pizza\s+1 vote\s+B\s+You\s+Tacos\s+1 vote/);
  await ben.keyboard.press("Escape");
  expect(await ben.getByRole("button", { name: "Pizza, 1 vote" }).count()).toBe(0);
});

test("a quiz keeps its answer to itself until somebody has chosen for good", async () => {
  await startPoll(ben, "How many planets?", ["Eight", "Nine"]);
  await ben.getByRole("switch", { name: "Quiz" }).click();
  await press(ben, "Option 1 is the right answer");
  await press(ben, "Send poll");
  await press(ben, "Eight, 0 votes");
  await ana.getByRole("button", { name: "Eight, 1 vote" }).waitFor();
  await ana.getByRole("button", { name: "Nine, 0 votes" }).dblclick();
  await ana.getByLabel("Nine, wrong answer, 1 vote").waitFor();
  await ana.getByLabel("Eight, right answer, 1 vote").waitFor();
});

test("a die is rolled once, and shows everybody the same face", async () => {
  await press(ana, "Attach");
  await press(ana, "Games");
  await ana.getByRole("button", { name: "Dice", exact: true }).dblclick();
  const faces = [ana, tablet, ben].map((page) => page.getByText(/^Rolled a [1-6]$/).textContent());
  expect(new Set(await Promise.all(faces)).size).toBe(1);
  expect(await ben.getByText("Ana rolled the dice").count()).toBe(1);
});

test("a contact is sent once, however long the key is held down", async () => {
  await press(ana, "Attach");
  await press(ana, "Contact");
  await ana.getByRole("button", { name: "Send Ben’s contact" }).focus();
  for (let repeat = 0; repeat < 3; repeat++) await ana.keyboard.down("Enter");
  await ana.keyboard.up("Enter");
  await ben.getByRole("button", { name: "Ben’s profile" }).first().waitFor();
  await say(ana, "That's him");
  await ben.getByText("That's him", { exact: true }).waitFor();
  expect(await ben.getByRole("button", { name: "Ben’s profile" }).count()).toBe(1);
});

test("a planned call keeps its form until it is planned, and takes no quote of a later answer", async () => {
  const toPlan = "POST /call-links";
  app.controls!.rule({ match: toPlan, outcome: { fail: "internal", message: "Try later" } });
  await press(ana, "Attach");
  await press(ana, "Schedule call");
  await ana.getByLabel("What is the call about?").fill("Picnic");
  await press(ana, "Schedule call");
  await ana.getByText("Try later", { exact: true }).waitFor();

  app.controls!.rule({ match: toPlan, delayMs: 3000 });
  await press(ana, "Schedule call");
  await ana.keyboard.press("Escape");
  await ana.getByRole("dialog").waitFor({ state: "detached" });
  await ana.getByLabel("Message options: That's him", { exact: true }).click();
  await press(ana, "Reply");
  await ben.getByText("Picnic", { exact: true }).waitFor();
  await say(ana, "I bring cake");
  await ben.getByText("I bring cake", { exact: true }).waitFor();
  const sent = app.controls!.state({ table: "messages" }) as { kind: string; reply_to_id: string | null }[];
  expect(sent.slice(-2)).toMatchObject([
    { kind: "callplan", reply_to_id: null },
    { kind: "text", reply_to_id: expect.any(String) },
  ]);
});

test("a sheet that closes leaves the messages where they are, wherever the focus was before", async () => {
  await startPoll(ana, "Again?", ["Yes", "No"]);
  await press(ana, "Send poll");
  await press(ana, "Yes, 0 votes");
  const first = ana.getByText("Let's see", { exact: true });
  const scrollTo = async () => {
    await ana.mouse.wheel(0, -5000);
    return isInSight(first);
  };
  await expect.poll(scrollTo).toBe(true);
  await press(ana, "Attach");
  await ana.getByRole("button", { name: "Games", exact: true }).waitFor();
  await ana.keyboard.press("Escape");
  await ana.getByRole("dialog").waitFor({ state: "detached" });
  expect(await isInSight(first)).toBe(true);
});

async function isInSight(part: Locator) {
  const box = (await part.count()) > 0 && (await part.boundingBox());
  return Boolean(box && box.y > 0);
}

async function startPoll(page: Page, question: string, options: string[]) {
  await press(page, "Attach");
  await press(page, "Poll");
  await page.getByLabel("Question").fill(question);
  for (const [place, option] of options.entries()) {
    await page.getByLabel(`Option ${place + 1}`, { exact: true }).fill(option);
  }
}

/** Among what can be done with a message. */
async function chooseFor(page: Page, text: string, action: string) {
  await page.getByLabel(`Message options: 📊 ${text}`, { exact: true }).click();
  await press(page, action);
}
