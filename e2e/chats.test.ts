import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { confirm, press, say, startChat, startGroup } from "./testing/pages";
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
  const phrase = await register(ana, app.addressOf("ana"), "Ana");
  await register(ben, app.addressOf("ben"), "Ben");
  tablet = await app.openPhone("ana-tablet");
  await signInAgain(tablet, app.addressOf("ana-tablet"), "ana", phrase);
});
afterAll(() => app.close());

test("whoever only looks in on somebody stands on no list", async () => {
  await startChat(ana, "Ben");
  await ana.getByText("Say hi 👋").waitFor();
  await ana.goBack();
  await ana.getByRole("button", { name: "New chat" }).first().waitFor();
  await ana.waitForTimeout(1000); // the service has told Ben's phone, too
  expect([await chat(ana, "Ben").count(), await chat(ben, "Ana").count()]).toEqual([0, 0]);
});

test("Ana finds Ben, and both talk in a group that she makes", async () => {
  await startChat(ana, "Ben");
  await say(ana, "Shall we hike on Sunday?");
  await ana.goBack();

  await startGroup(ana, "Hike", "Ben");
  await say(ana, "Here we plan it");
  await ana.goBack();

  await chat(ben, "Hike").click();
  await say(ben, "Great idea");
  await ben.goBack();
  await chat(ana, "Hike", "Ben: Great idea").waitFor();
  await chat(tablet, "Hike", "Ben: Great idea").waitFor();
  await chat(tablet, "Ben", "Shall we hike on Sunday").waitFor();
});

test("a second device follows every change to a chat", async () => {
  await choose(ana, "Ben", "Pin to the top");
  await chat(tablet, "Ben", "Pinned").waitFor();
  expect(await topChat(tablet)).toContain("Shall we hike");

  await choose(ana, "Hike", "Mute notifications");
  await ana.keyboard.press("Escape"); // on second thoughts
  await choose(ana, "Hike", "Mute notifications");
  await press(ana, "8 hours");
  await chat(tablet, "Hike", "Muted").waitFor();

  await choose(tablet, "Hike", "Add to Favorites");
  await ana.getByRole("tab", { name: "Favorites" }).click();
  await chat(ana, "Ben").waitFor({ state: "detached" });
  await chat(ana, "Hike").waitFor();
  await ana.getByRole("tab", { name: "All", exact: true }).click();

  await chat(tablet, "Hike", "1 unread message").waitFor();
  await choose(ana, "Hike", "Mark as read");
  await chat(tablet, "Hike", "1 unread message").waitFor({ state: "detached" });
});

test("a device that was away catches up", async () => {
  await tablet.close();
  await choose(ana, "Hike", "Archive");
  await choose(ana, "Ben", "Delete chat");
  await confirm(ana, "Delete chat");
  await ana.getByText("Chat deleted").waitFor();

  tablet = await app.openPhone("ana-tablet");
  await press(tablet, "Archived, 1 chat");
  await chat(tablet, "Hike").waitFor();
  await tablet.goBack();
  await chat(tablet, "Ben").waitFor({ state: "detached" });

  // A deleted chat returns with the next message, without what was in it.
  await chat(ben, "Ana").click();
  await say(ben, "Bring a map");
  await chat(tablet, "Ben", "Bring a map").click();
  await tablet.getByText("Bring a map").last().waitFor();
  expect(await tablet.getByText("Shall we hike on Sunday?").count()).toBe(0);
});

test("nobody who writes takes the place of a chat that is about to get something", async () => {
  await ben.getByLabel("Message options: Bring a map", { exact: true }).click();
  await press(ben, "Forward");
  const places = () =>
    ben
      .getByRole("dialog")
      .getByRole("button", { name: /^(Ana|Hike)$/ })
      .allTextContents();
  await expect.poll(places).toEqual([expect.stringContaining("Ana"), expect.stringContaining("Hike")]);
  const before = await places();

  await press(ana, "Archived, 1 chat");
  await chat(ana, "Hike").click();
  await say(ana, "Who has a car?");
  await ana.getByLabel(/^You, .*Delivered$/).waitFor();
  expect(await places()).toEqual(before);
  await ben.keyboard.press("Escape");
  await ana.goBack();
  await ana.goBack();
});

test("what its writer takes back goes nowhere, though somebody is just about to forward it", async () => {
  await chat(ana, "Ben").click();
  await say(ana, "I like Cleo");
  await ben.getByLabel("Message options: I like Cleo", { exact: true }).click();
  await press(ben, "Forward");
  await ana.getByLabel("Message options: I like Cleo", { exact: true }).click();
  await press(ana, "Delete for everyone");
  await press(ana, "Delete");
  await ben.getByText("I like Cleo").waitFor({ state: "detached" });
  await ben.getByRole("dialog").getByRole("button", { name: "Hike" }).click();
  await ben.getByRole("dialog").waitFor({ state: "detached" });
  await say(ben, "So do I");
  await ana.getByText("So do I").waitFor();
  expect(await ben.getByText("Forwarded").count()).toBe(0);
  await ana.goBack();
});

test("no chat lies twice on the way back", async () => {
  await ben.goBack();
  await chat(ben, "Ana").dblclick();
  await forward(ben, "Bring a map", "Hike");
  await ben.getByText("Here we plan it").waitFor();
  await ben.getByRole("button", { name: "Ana, details" }).waitFor({ state: "detached" }); // or that chat's is taken
  await forward(ben, "Bring a map", "Ana");
  await press(ben, "Ana, details");
  await ben.goBack();
  await ben.goBack();
  await press(ben, "New chat");
});

test("in a wide window, looking into the archive in between doesn't pile up the same chat", async () => {
  await ana.setViewportSize({ width: 1280, height: 800 });
  await chat(ana, "Ben").click();
  await press(ana, "Archived, 1 chat");
  await ana.getByRole("heading", { name: "Archived" }).waitFor();
  await chat(ana, "Ben").click();
  await ana.getByLabel("Message", { exact: true }).waitFor();
  await ana.goBack();
  await expect.poll(() => new URL(ana.url()).pathname).toBe("/chats");
  await ana.setViewportSize({ width: 412, height: 860 });
});

test("the list works with the keyboard alone", async () => {
  // A list that is still being laid out anew loses the focus.
  const tabToFirstChat = async () => {
    await ana.getByRole("tab", { name: "Groups" }).focus();
    await ana.keyboard.press("Tab"); // the archived chats
    await ana.keyboard.press("Tab");
    return chat(ana, "Ben").evaluate((button) => button === document.activeElement);
  };
  await expect.poll(tabToFirstChat).toBe(true);
  await ana.keyboard.press("Shift+F10");
  await ana.getByRole("button", { name: "Archive", exact: true }).focus();
  await ana.keyboard.press("Enter");
  await chat(ana, "Ben").waitFor({ state: "detached" });
});

/** A chat in the list, by what a screen reader says of it. */
function chat(page: Page, title: string, detail = "") {
  return page.getByRole("button", { name: new RegExp(`^${title} .*${detail}`) });
}

async function choose(page: Page, title: string, action: string) {
  await chat(page, title).click({ button: "right" });
  await press(page, action);
}

async function forward(page: Page, text: string, title: string) {
  await press(page, `Message options: ${text}`);
  await press(page, "Forward");
  await page
    .getByRole("dialog")
    .getByRole("button", { name: new RegExp(`^${title}`) })
    .click();
}

function topChat(page: Page) {
  return page
    .getByRole("button", { name: /^(Ben|Hike) / })
    .first()
    .textContent();
}
