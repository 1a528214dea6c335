/*
 * Checks in a browser page that menus, sheets, back steps and keys reach what they should and act
 * only once. The app, its seeded people and one signed-in page are shared, and each test starts
 * from a fresh load of the chat list. Many tests step through the browser's history and compare
 * the path, because a page opened twice shows only when one step back doesn't leave it. `chat`
 * finds the row that most of them start from, and `focused` tells what has the keyboard's focus.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { fingerOn } from "./testing/finger";
import { press, startChat, startGroup } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 3, chats: 3, messages: 2 });
  page = await app.openPhone("reader");
  await signIn(page, app.addressOf("reader"), "p001");
});
afterAll(() => app.close());
// A full load, which clears open sheets and anything a test changed in the page's own objects.
// What was stored and the size of the viewport stay.
beforeEach(() => page.goto(`${app.addressOf("reader")}/chats`));

test("on a phone that lies on its side, every entry of a menu can be reached", async () => {
  await page.setViewportSize({ width: 740, height: 360 });
  await chat().click({ button: "right" });
  const last = page.getByRole("button", { name: "Delete chat" });
  await last.scrollIntoViewIfNeeded();
  // A point 20 pixels below the entry's top edge has to lie within the 360 pixels of height: a top
  // at 330 passes, one at 345 doesn't.
  await expect.poll(async () => (await last.boundingBox())!.y + 20).toBeLessThan(360);
  await page.keyboard.press("Escape");
  await last.waitFor({ state: "detached" });
  // The page is shared, so the upright size has to be put back for the tests that follow.
  await page.setViewportSize({ width: 412, height: 860 });
});

test("Escape closes only the window in front, however long the key is held", async () => {
  await page.getByRole("tab", { name: "Settings" }).click();
  await page.getByRole("button", { name: /^Invite friends/ }).click();
  await page.getByRole("button", { name: "Create invite" }).click();
  await page.getByRole("button", { name: "Revoke invite" }).first().click();
  const question = page.getByText("Revoke this invite?");
  await question.waitFor();
  await page.keyboard.down("Escape");
  await question.waitFor({ state: "detached" });
  // The key is let go only once the question has gone, so its release falls to the sheet behind,
  // which must not take it as meant for itself.
  await page.keyboard.up("Escape");
  await page.waitForTimeout(500); // a sheet takes a while to go
  // A trial click checks that the button is there, stands still and isn't covered, without
  // pressing it. So the sheet has outlived the first Escape, and the next one may close it.
  await page.getByRole("button", { name: "Make another invite" }).click({ trial: true });
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Make another invite" }).waitFor({ state: "detached" });
});

test("a sheet closes when another page covers its own, and sends nothing from above that", async () => {
  await chat().click();
  // Opening the details and stepping back leaves them ahead in the history. Going forward later
  // can then cover the chat while the sheet is open, without a press on anything behind the sheet.
  await page.getByRole("button", { name: /, details$/ }).click();
  await page.getByRole("heading", { name: "Details" }).waitFor();
  await page.goBack();
  await press(page, "Stickers");
  await page.getByRole("dialog", { name: "Stickers" }).waitFor();
  await page.goForward();
  await page.getByRole("dialog").waitFor({ state: "detached" });
});

test("a thumb on the edge of the screen presses the button beside it", async () => {
  await chat().click();
  const attach = page.getByRole("button", { name: "Attach", exact: true });
  // Waits until the button has stopped moving, so that the box measured next is where the finger
  // will find it.
  await attach.click({ trial: true });
  const { y, height } = (await attach.boundingBox())!;
  const finger = await fingerOn(page);
  // The middle of the finger is on the very edge, at x = 0, and only its radius of 20 reaches into
  // the screen. The entry awaited below shows that the button beside it was pressed all the same.
  await finger.hold({ x: 0, y: y + height / 2, radiusX: 20, radiusY: 20 }, 50);
  await page.getByRole("button", { name: "Plan & costs" }).waitFor();
});

test("two taps open a page once", async () => {
  const path = () => new URL(page.url()).pathname;
  await page.getByRole("tab", { name: "Settings" }).click();
  // Had both clicks opened the page, one step back would land on its second copy and the path
  // would not be /settings.
  await page.getByRole("button", { name: /^Starred messages/ }).dblclick();
  await page.getByText("Nothing starred yet").waitFor();
  await page.goBack();
  await expect.poll(path).toBe("/settings");

  await page.getByRole("tab", { name: "Chats" }).click();
  await page.getByRole("button", { name: "New chat" }).click();
  await page.getByRole("button", { name: /^New group/ }).dblclick();
  const name = page.getByLabel("Group name");
  await name.waitFor();
  await page.goBack();
  await name.waitFor({ state: "detached" });
  expect(path()).toBe("/chat/new");
});

// The steps are wrapped in functions because this table is built before `beforeAll` has set
// `page`.
test.each([
  ["a chat", () => startChat(page, "Person 3")],
  ["a group", () => startGroup(page, "Trip", "Person 3")],
])("%s stays open that was just made, however late the browser steps back", async (_, make) => {
  const path = () => new URL(page.url()).pathname;
  // Replaces `history.go` in the page, so that steps the app asks for are only added up and happen
  // when the test says so. The handle keeps the returned function, which lives in the page. The
  // original is bound because it doesn't work when called without its `history`.
  const stepBack = await page.evaluateHandle(() => {
    const go = history.go.bind(history);
    let wanted = 0;
    history.go = (steps = 0) => {
      wanted += steps;
    };
    return async () => {
      history.go = go;
      // With nothing asked for there would be no popstate, and the wait below would not end. Two
      // calls of `go(-1)`, on the other hand, add up to a single `go(-2)`.
      if (wanted === 0) return;
      const hasStepped = new Promise((done) => addEventListener("popstate", done, { once: true }));
      go(wanted);
      await hasStepped;
    };
  });
  await make();
  await page.getByLabel("Message", { exact: true }).waitFor();
  await stepBack.evaluate((step) => step());
  await expect.poll(path).toMatch(/^\/chat\/(?!new)/);
  // One step has to lead to the list, so the pages used for making the chat may not be left in
  // between.
  await page.goBack();
  await expect.poll(path).toBe("/chats");
});

test("a chat still opens after the browser stepped back in the middle of opening one", async () => {
  // The click and the event happen in one run of script, so that no time passes between them. The
  // event is only announced, and the browser's history doesn't move.
  await chat().evaluate((row: HTMLElement) => {
    row.click();
    dispatchEvent(new PopStateEvent("popstate"));
  });
  await page.waitForTimeout(500);
  await chat().evaluate((row: HTMLElement) => row.click());
  await page.getByLabel("Message", { exact: true }).waitFor();
});

test("the Tab key gets past a hundred days, and the arrow keys go from one to the next", async () => {
  await chat().click();
  await page.getByLabel("Message", { exact: true }).fill("Later");
  await page.getByRole("button", { name: "Send", exact: true }).click({ button: "right" });
  await page.getByText("Pick a day and time").click();
  const send = page.getByRole("button", { name: /^Send · / });
  await send.waitFor();

  // Counts the presses of Tab until Send has the focus. The loop gives up after 41, and the check
  // below then fails with the list of stops, which shows where the focus went round.
  let presses = 0;
  const stops: string[] = [];
  while (!(await send.evaluate((button) => button === document.activeElement))) {
    await page.keyboard.press("Tab");
    stops.push(await focused());
    if (++presses > 40) break;
  }
  expect(presses, stops.join(" | ")).toBeLessThan(40);
  expect(new Set(stops).size, stops.join(" | ")).toBe(presses); // each press went on, however fast
});

test("whoever comes back from a chat by keyboard stands at its row", async () => {
  const message = page.getByLabel("Message", { exact: true });
  // A list that is still being laid out anew loses the focus.
  const openByKey = async () => {
    await chat().focus();
    await page.keyboard.press("Enter");
    // A try that doesn't open the chat within two seconds answers false instead of failing, so
    // that the poll below can focus the row and press Enter again.
    return message.waitFor({ timeout: 2000 }).then(
      () => true,
      () => false,
    );
  };
  await expect.poll(openByKey).toBe(true);
  await page.goBack();
  await expect.poll(focused).toContain("Person 2");
});

test("what a formatting button did is undone like typing", async () => {
  await chat().click();
  const field = page.getByLabel("Message", { exact: true });
  await field.fill("");
  await field.pressSequentially("See you at nine");
  // One press for each of the four letters, which selects the word from its end.
  for (const _ of "nine") await page.keyboard.press("Shift+ArrowLeft");
  await press(page, "Bold");
  expect(await field.inputValue()).toBe("See you at *nine*");
  // A single undo has to take away both stars and select the word again, or Italic would not land
  // around it.
  await page.keyboard.press("Control+z");
  expect(await field.inputValue()).toBe("See you at nine");
  await press(page, "Italic"); // the word is selected again
  expect(await field.inputValue()).toBe("See you at _nine_");
});

function chat() {
  return page.getByRole("button", { name: /^Person 2/ }).first();
}

function focused() {
  // Prefers the label, since the text of a row or button may say something else or nothing.
  return page.evaluate(
    () => document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent ?? "",
  );
}
