import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Device } from "../service/testing/people";
import { api } from "../src/foundation/endpoints";
import { setApiUrl } from "../src/foundation/serverAddress";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

const MESSAGES = 700;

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
  const device = { platform: "android" as const, name: "Phone", appVersion: "1.7.0" };
  const login = await api.auth.login({ username: "p002", password: "password", device });
  friend = new Device(app.service, login);
  chatId = friend.received("snapshot")[0].conversations[0].id;
  await page.getByText("Person 2").first().click();
});
afterAll(() => app.close());

test("a chat opens with its newest message and follows what comes", async () => {
  await message(MESSAGES).waitFor();
  friend.say(chatId, "Just in");
  await page.getByText("Just in").last().waitFor();
  await expect.poll(() => placeOf("Just in")).toBe("in view");
});

test("what is being read stays in place, whatever comes above and below", async () => {
  await page.mouse.move(200, 400);
  for (let turn = 0; turn < 4; turn++) {
    await page.mouse.wheel(0, -2500);
    await page.waitForTimeout(400);
  }
  const read = await firstInView();
  for (let count = 0; count < 60; count++) friend.say(chatId, `Later ${count}`);
  await page.getByText("60", { exact: true }).waitFor();
  expect(await firstInView()).toEqual(read);

  await page.getByRole("button", { name: "Jump to latest messages" }).click();
  await expect.poll(() => placeOf("Later 59")).toBe("in view");
});

test("any message can be jumped to, also one that only the service has", async () => {
  const [{ id }] = app
    .controls!.state<{ id: string; content: string }>({ table: "messages" })
    .filter(({ content }) => content.includes("Message 250 "));
  await page.goto(`${app.addressOf("reader")}/chat/${chatId}?messageId=${id}`);
  await message(250).waitFor();
  await expect.poll(() => placeOf("Message 250")).toBe("in view");
  friend.say(chatId, "Last of all");
  await page.getByRole("button", { name: "Jump to latest messages" }).click();
  await expect.poll(() => placeOf("Last of all")).toBe("in view");
});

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
