import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Device, logIn } from "../service/testing/people";
import { setApiUrl } from "../src/foundation/serverAddress";
import { atRest } from "./testing/atRest";
import { press, say } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

const MESSAGES = 700;
const LATE_MS = 700;

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;
let friend: Device;
let chatId: string;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 2, chats: 1, messages: MESSAGES });
  page = await app.openPhone("reader");
  await signIn(page, app.addressOf("reader"), "p001");

  await setApiUrl(app.url);
  const login = await logIn("p002");
  friend = new Device(app.service, login);
  chatId = friend.received("snapshot")[0].conversations[0].id;
  await page.getByText("Person 2").first().click();
  // It comes once the service was asked for keys, and moves everything below.
  await page.getByText(/^Not end-to-end encrypted yet/).waitFor();
});
afterAll(() => app.close());

test("a chat that was read opens with its newest message and follows what comes", async () => {
  await expect.poll(readSeq).toBe(MESSAGES);
  await page.goBack();
  await page.getByText("Person 2").first().click();
  await message(MESSAGES).waitFor();
  friend.say(chatId, "Just in");
  await page.getByText("Just in").last().waitFor();
  await expect.poll(() => placeOf("Just in")).toBe("in view");
});

test("what is being read stays in place, whatever comes above and below", async () => {
  const read = await scrollUp();
  for (let count = 0; count < 60; count++) friend.say(chatId, `Later ${count}`);
  await page.getByText("60", { exact: true }).filter({ visible: true }).waitFor();
  expect(await atRest(firstInView)).toEqual(read);

  await page.getByRole("button", { name: "Jump to latest messages" }).click();
  await expect.poll(() => placeOf("Later 59")).toBe("in view");
});

test("any message can be jumped to, also one that only the service has", async () => {
  const slowing = await page.addInitScript(delayShortTimers, LATE_MS);
  await page.goto(`${app.addressOf("reader")}/chat/${chatId}?messageId=${idOf(250)}`);
  await slowing.dispose();
  await message(250).waitFor();
  await expect.poll(() => placeOf("Message 250")).toBe("in view");
  await page.waitForTimeout(2 * LATE_MS); // for what the list before has to say of its place
  friend.say(chatId, "Last of all");
  await page.getByRole("button", { name: "Jump to latest messages" }).click();
  await expect.poll(() => placeOf("Last of all")).toBe("in view");
});

test("who answers an old message sees the answer, and can read on up there afterwards", async () => {
  await page.goto(`${app.addressOf("reader")}/chat/${chatId}?messageId=${idOf(250)}`);
  await page.getByLabel(/^Message options: Message 250 /).click();
  await press(page, "Reply");
  await say(page, "I still think so");
  await expect.poll(() => placeOf("I still think so")).toBe("in view");

  const read = await scrollUp();
  await page.getByLabel(`Message options: ${read.text}`, { exact: true }).click();
  await press(page, "React 👍");
  await page.getByRole("button", { name: /^👍/ }).waitFor();
  await page.waitForTimeout(500);
  expect(await placeOf(read.text)).toBe("in view");
});

test("after a time away, nothing counts as read that has not arrived", async () => {
  const { controls } = app;
  await page.getByRole("button", { name: "Jump to latest messages" }).click();
  await expect.poll(() => placeOf("I still think so")).toBe("in view");

  const [{ last_seq: lastSeq }] = controls!.state<{ last_seq: number }>({ table: "conversations" });
  controls!.rule({ match: "events", delayMs: 3000 });
  controls!.drop({ refuseMs: 1000 });
  for (let count = 1; count <= 20; count++) friend.say(chatId, `Missed ${count}`);
  await page.getByText("Missed 20").waitFor(); // comes ahead of the others
  await page.waitForTimeout(500);
  expect(readSeq()).toBeLessThanOrEqual(lastSeq);
  await expect.poll(readSeq).toBe(lastSeq + 20);
});

test("a photo sent from further up is in view, opens once by two taps, and lets people read on up there", async () => {
  await scrollUp();
  await press(page, "Attach");
  const choosing = page.waitForEvent("filechooser");
  await press(page, "Gallery");
  const buffer = await page.screenshot({ type: "jpeg" });
  await (await choosing).setFiles([{ name: "a.jpg", mimeType: "image/jpeg", buffer }]);
  await page.getByLabel("Caption").fill("Seen from here");
  await page.getByRole("button", { name: /^Send / }).click();
  await expect.poll(() => placeOf("Seen from here")).toBe("in view");

  await page.getByRole("button", { name: "Photo", exact: true }).dblclick();
  await page.getByRole("img", { name: "Photo" }).waitFor();
  await page.keyboard.press("Escape");
  await page.getByLabel("Message", { exact: true }).waitFor();

  const read = await scrollUp();
  friend.say(chatId, "Beautiful");
  await page.getByText("1", { exact: true }).filter({ visible: true }).waitFor();
  expect(await atRest(firstInView)).toEqual(read);
});

test("who scrolls up reaches the first message, also where the chat has started afresh", async () => {
  app.controls!.resync(chatId);
  friend.say(chatId, "Afresh");
  await page.goto(`${app.addressOf("reader")}/chat/${chatId}`);
  await page.getByText("Afresh").waitFor();
  await page.mouse.move(200, 400);
  const findFirst = async () => {
    await page.mouse.wheel(0, -5000);
    return message(1).isVisible();
  };
  await expect.poll(findFirst, { timeout: 40_000, interval: 300 }).toBe(true);
});

/** Runs in the page: as on a busy computer. */
function delayShortTimers(delay: number) {
  const start = setTimeout;
  Object.assign(window, {
    setTimeout: (run: (...given: unknown[]) => void, ms = 0, ...given: unknown[]) =>
      start(run, 0 < ms && ms < 100 ? ms + delay : ms, ...given),
  });
}

/** How far the service knows the reader to have read. */
function readSeq() {
  const members = app.controls!.state<{ user_id: string; read_seq: number }>({ table: "members" });
  return members.find(({ user_id }) => user_id !== friend.userId)!.read_seq;
}

/** Beyond the messages that came first: the topmost of them moves when older ones arrive. Answers what is read then. */
async function scrollUp() {
  await page.mouse.move(200, 400);
  for (let turn = 0; turn < 4 || (await countInView()) > MESSAGES - 100; turn++) {
    await page.mouse.wheel(0, -2500);
    await page.waitForTimeout(400);
  }
  return atRest(firstInView);
}

async function countInView() {
  return Number((await firstInView())?.text.split(" ")[1] ?? MESSAGES);
}

function idOf(count: number) {
  const messages = app.controls!.state<{ id: string; content: string }>({ table: "messages" });
  return messages.find(({ content }) => content.includes(`Message ${count} `))!.id;
}

function message(count: number) {
  return page.getByText(new RegExp(`^Message ${count}\\b`)).last();
}

async function placeOf(text: string) {
  const box = await page
    .getByText(text)
    .last()
    .boundingBox()
    .catch(() => null);
  return box && box.y > 60 && box.y + box.height < 800 ? "in view" : "elsewhere";
}

/** The topmost message, with its place in points. */
function firstInView() {
  return page.evaluate(() => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    const shown: { text: string; top: number }[] = [];
    while (texts.nextNode()) {
      const text = texts.currentNode.textContent ?? "";
      const { top } = texts.currentNode.parentElement!.getBoundingClientRect();
      if (/^Message \d+/.test(text) && top > 100) shown.push({ text, top: Math.round(top) });
    }
    return shown.sort((a, b) => a.top - b.top)[0];
  });
}
