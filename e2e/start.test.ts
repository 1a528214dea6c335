/*
 * Checks how the app starts and how it recovers: after a reload, with scripts refused or replaced,
 * without a network, in a second tab, with full storage and with a damaged database. The tests
 * share one signed-in `page` and build on each other; the test with two tabs closes the first and
 * puts the second in its place for those that follow. Failures are brought about from outside, by
 * routes that refuse requests, by a storage quota and by writing over the browser's files.
 */
import type { Page, Route } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { press, say } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 2, chats: 1, messages: 1 });
  page = await app.openPhone("ana");
  await signIn(page, app.addressOf("ana"), "p001");
});
afterAll(() => app.close());

test("a reload keeps who is signed in and what was typed", async () => {
  await openFirstChat();
  await page.getByLabel("Message", { exact: true }).fill("Half a thought");
  await page.reload();
  await page.getByText("Half a thought").waitFor();
});

test("a page whose parts gave way to a newer build loads that build, in the same chat", async () => {
  await page.route("**/parts.json", (route) => route.abort()); // or it has that part already
  await page.reload();
  // Refused only once, so the same script can be loaded after the page has started again.
  await page.route(/\/EmojiKeyboard-/, (route) => route.fulfill({ status: 404 }), { times: 1 });
  const newerPage = '<script src="/index-0123456789.js"></script>';
  // Only the root address gets the newer page, which names another script. A chat has an address
  // of its own, so reloading it brings the real page.
  await page.route(`${app.addressOf("ana")}/`, (route) => route.fulfill({ body: newerPage }));
  // Listening starts before the press that causes the reload.
  const hasLoadedAgain = page.waitForEvent("load");
  await openEmoji();
  await hasLoadedAgain;
  // Nobody opens the chat again in between, so this finds a message only if the reload came back
  // to the same chat.
  await openEmoji();
  await page.getByText("Smileys and emotion").waitFor();
  await page.unrouteAll();
});

test("a part that can't come while the server restarts comes afterwards", async () => {
  await page.route("**/parts.json", (route) => route.abort());
  await page.reload();
  // With the root page out of reach as well, the app can't find a newer build and has to report
  // the server instead.
  for (const address of [/\/EmojiKeyboard-/, `${app.addressOf("ana")}/`]) {
    await page.route(address, (route) => route.abort());
  }
  await openEmoji();
  await page.getByText("Could not reach the server.").waitFor();
  await page.unrouteAll();
  // Nothing is pressed after the routes are gone, so the app has to ask for the part again by
  // itself.
  await page.getByText("Smileys and emotion").waitFor();
});

test("a start that the server breaks off goes on afterwards, and asks for little meanwhile", async () => {
  let requests = 0;
  const refuse = (route: Route) => {
    requests++;
    return route.abort();
  };
  // The page at /chats itself still arrives; only its first scripts and the root page are refused.
  await page.route(/\/(startup|__shared)-/, refuse);
  await page.route(`${app.addressOf("ana")}/`, refuse);
  await page.goto(`${app.addressOf("ana")}/chats`);
  await page.waitForTimeout(1000);
  // Trying again without a pause would pass twenty requests within this second.
  expect(requests).toBeLessThan(20);
  await page.unrouteAll();
  await page.getByText("Person 2").first().waitFor();
});

test("whoever comes back reads the chats while the rest of the app still loads, and can tap one already", async () => {
  // The promise's callback runs at once, so `goOn` is already the real `resolve` when the route is
  // set up. The empty function only gives it a value until then.
  let goOn = () => {};
  const pause = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  await page.route(/signedInApp-/, async (route) => {
    await pause;
    await route.continue();
  });
  await page.goto(app.addressOf("ana"));
  // The tap comes while the script is still held back. It must not be lost, since the chat's
  // message field is awaited only after `goOn`.
  await openFirstChat();
  goOn();
  await page.getByLabel("Message", { exact: true }).waitFor();
});

test("whoever is new gets to both forms with what the first page has brought", async () => {
  const newcomer = await app.openPhone("newcomer");
  for (const [way, field] of [
    ["Sign in", "Password"],
    ["I have an invite code", "Invite code"],
  ]) {
    const button = newcomer.getByRole("button", { name: way });
    await button.waitFor();
    // Goes offline before the press and stays so for the second round, so neither form can fetch
    // anything when it opens.
    await newcomer.context().setOffline(true);
    await button.click();
    await newcomer.getByLabel(field, { exact: true }).waitFor({ timeout: 5000 });
    await newcomer.goBack();
  }
  await newcomer.close();
});

test("without a network the app says so at once", async () => {
  await say(page, "On my way");
  // The message has to be on the server first, so that nothing is left to send when the network
  // goes.
  await expect.poll(() => JSON.stringify(app.controls!.state({ table: "messages" }))).toContain("On my way");
  await page.goBack();
  const banner = page.getByText(/^Offline · /);
  await page.context().setOffline(true);
  await banner.waitFor({ timeout: 5000 });
  await page.context().setOffline(false);
  await banner.waitFor({ state: "detached" });
});

test("a second tab waits until the first one closes, not only loads anew", async () => {
  const second = await app.openPhone("ana");
  const notice = second.getByText("Tolvex is open in another tab.");
  await notice.waitFor();
  const { y, height } = (await notice.boundingBox())!;
  // The lower edge of the notice has to lie within the window, so that it can be read without
  // scrolling.
  expect(y + height).toBeLessThanOrEqual(second.viewportSize()!.height);

  // During the reload the first tab is gone for a moment. The waiting tab must not take over then,
  // or the first one couldn't show its chats again.
  await page.reload();
  await page.getByRole("tab", { name: "Chats" }).waitFor();
  await page.close();
  await second.getByRole("tab", { name: "Chats" }).waitFor();
  page = second;
});

test("a full browser says so, and nothing has to be deleted for that", async () => {
  const origin = app.addressOf("ana");
  const session = await page.context().newCDPSession(page);
  const { usage } = await session.send("Storage.getUsageAndQuota", { origin });
  // The quota is set to exactly what is in use, so there is no room left to grow.
  await session.send("Storage.overrideQuotaForOrigin", { origin, quotaSize: usage });

  await openFirstChat();
  // 14 characters, 280 times: a message of 3,920 characters, which needs new space.
  await page.getByLabel("Message", { exact: true }).fill("A long story. ".repeat(280));
  await press(page, "Send");
  await page.getByText("Your phone's storage is full").waitFor();
  await page.reload();
  await page.getByText("Local database problem").waitFor();
  // "Try again" has to be the only button, because a full disk is no reason to offer a reset of
  // the data.
  expect(await page.getByRole("button").allTextContents()).toEqual(["Try again"]);

  // Without a size the override ends and the usual quota holds again.
  await session.send("Storage.overrideQuotaForOrigin", { origin });
  await page.getByRole("button", { name: "Try again" }).click();
  await page.getByText("Person 2").first().waitFor();
});

test.each([
  ["can't be opened", 0],
  ["opens, but lost its last fifth", 0.8],
])("a database that %s can be tried again, and replaced by a new one", async (_name, from) => {
  await page.goto(app.addressOf("ana"));
  await openFirstChat();
  await page.getByLabel("Message", { exact: true }).waitFor();
  await page.evaluate(hidePage); // the app then moves all changes from the log to the database
  await page.goto(`${app.addressOf("ana")}/privacy`); // no page of the app, so that the files are free
  await page.evaluate(damageDatabases, from);
  await page.goto(app.addressOf("ana"));

  const problem = page.getByText("Local database problem");
  await problem.waitFor();
  await page.getByRole("button", { name: "Try again" }).click();
  // The files are still damaged, so trying again must lead back to the problem and not into a
  // half-working app.
  expect(await problem.isVisible()).toBe(true);

  await page.getByRole("button", { name: "Reset local data" }).click();
  await page.getByRole("button", { name: "Reset", exact: true }).click();
  await page.getByText("Person 2").first().waitFor(); // it came again from the service
});

test("a first start that was cut off is made up for", async () => {
  // Opens a page on which the app doesn't run, so that the folders can be made before its first
  // start. They look as if that start had broken off: a pool with one place where a database needs
  // more.
  const newcomer = await app.openPhone("ben", "/privacy");
  await newcomer.evaluate(async () => {
    const root = await navigator.storage.getDirectory();
    const pool = await root.getDirectoryHandle(".opfs-sahpool", { create: true });
    const places = await pool.getDirectoryHandle(".opaque", { create: true });
    await places.getFileHandle("the only place for a file", { create: true });
  });
  await newcomer.goto(app.addressOf("ben"));
  await newcomer.getByRole("button", { name: "I have an invite code" }).waitFor();
});

async function openFirstChat() {
  await page.getByText("Person 2").first().click();
}

/**
 * The emoji keyboard is a script of its own, loaded when it is needed, which is why the tests that
 * refuse that script go through here.
 */
async function openEmoji() {
  await page
    .getByLabel(/^Message options: /)
    .first()
    .click();
  await page.getByRole("button", { name: "More reactions" }).click();
}

/**
 * The property can't be defined twice on one document, so the page has to be left after this, as
 * its caller does.
 */
function hidePage() {
  Object.defineProperty(document, "visibilityState", { value: "hidden" });
  document.dispatchEvent(new Event("visibilitychange"));
}

/** On the page: writes nonsense over each database from some part on. A header before it names the file. */
async function damageDatabases(from: number) {
  // These bytes are kept, since without the name in them the file would no longer count as a
  // database at all.
  const HEADER_BYTES = 4096;
  async function damageIn(folder: FileSystemDirectoryHandle) {
    for await (const entry of folder.values()) {
      if (entry.kind === "directory") {
        await damageIn(entry as FileSystemDirectoryHandle);
        continue;
      }
      const file = entry as FileSystemFileHandle;
      const bytes = (await file.getFile()).size - HEADER_BYTES;
      // A file that is no longer than its header holds no database.
      if (bytes <= 0) continue;
      // Without `keepExistingData` the file would start out empty and lose its header.
      const writer = await file.createWritable({ keepExistingData: true });
      // With 10,000 bytes after the header and `from` at 0.8, writing starts at 4096 + 8000 =
      // 12096 and covers about the last 2,000. With 0 it starts right after the header and covers
      // everything.
      const position = HEADER_BYTES + Math.floor(bytes * from);
      await writer.write({ type: "write", position, data: "x".repeat(bytes * (1 - from)) });
      // What was written reaches the file only when the writer is closed.
      await writer.close();
    }
  }
  // The page before this one may still be closing them.
  await navigator.locks.request("tolvex-database", async () => {
    await damageIn(await navigator.storage.getDirectory());
  });
}
