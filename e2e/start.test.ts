import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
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
  await page.waitForTimeout(1000); // drafts are written when the person pauses
  await page.reload();
  await page.getByText("Half a thought").waitFor();
});

test("a page whose parts gave way to a newer build loads that build, in the same chat", async () => {
  await page.route("**/parts.json", (route) => route.abort()); // or it has that part already
  await page.reload();
  await page.route(/\/EmojiKeyboard-/, (route) => route.fulfill({ status: 404 }), { times: 1 });
  const newerPage = '<script src="/index-0123456789.js"></script>';
  await page.route(`${app.addressOf("ana")}/`, (route) => route.fulfill({ body: newerPage }));
  const hasLoadedAgain = page.waitForEvent("load");
  await openEmoji();
  await hasLoadedAgain;
  await openEmoji();
  await page.getByText("Smileys and emotion").waitFor();
  await page.unrouteAll();
});

test("whoever comes back reads the chats while the rest of the app still loads", async () => {
  let goOn = () => {};
  const pause = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  await page.route(/accountSide-/, async (route) => {
    await pause;
    await route.continue();
  });
  await page.goto(app.addressOf("ana"));
  await page.getByText("Person 2").first().waitFor();
  expect(await page.locator("[inert]").count()).toBe(1); // a tap would find no engine
  goOn();
  await openFirstChat();
  await page.getByLabel("Message", { exact: true }).waitFor();
});

test("a second tab waits until the first one closes", async () => {
  const second = await app.openPhone("ana");
  await second.getByText("Tolvex is open in another tab.").waitFor();
  await page.close();
  await second.getByRole("tab", { name: "Chats" }).waitFor();
  page = second;
});

test("a damaged database can be tried again, and replaced by a new one", async () => {
  await page.goto(`${app.addressOf("ana")}/privacy`); // no page of the app, so that the files are free
  await page.evaluate(damageDatabases);
  await page.goto(app.addressOf("ana"));

  const problem = page.getByText("Local database problem");
  await problem.waitFor();
  await page.getByRole("button", { name: "Try again" }).click();
  expect(await problem.isVisible()).toBe(true);

  await page.getByRole("button", { name: "Reset local data" }).click();
  await page.getByRole("button", { name: "Reset", exact: true }).click();
  await openFirstChat(); // it came again from the service
});

async function openFirstChat() {
  await page.getByText("Person 2").first().click();
}

async function openEmoji() {
  await page
    .getByLabel(/^Message options: /)
    .first()
    .click();
  await page.getByRole("button", { name: "More reactions" }).click();
}

/** On the page: writes nonsense over the first bytes of each database, behind the header that names its file. */
async function damageDatabases() {
  const HEADER_BYTES = 4096;
  async function damageIn(folder: FileSystemDirectoryHandle) {
    for await (const entry of folder.values()) {
      if (entry.kind === "directory") {
        await damageIn(entry as FileSystemDirectoryHandle);
        continue;
      }
      const file = entry as FileSystemFileHandle;
      if ((await file.getFile()).size <= HEADER_BYTES) continue;
      const writer = await file.createWritable({ keepExistingData: true });
      await writer.write({ type: "write", position: HEADER_BYTES, data: "x".repeat(100) });
      await writer.close();
    }
  }
  // The page before this one may still be closing them.
  await navigator.locks.request("tolvex-database", async () => {
    await damageIn(await navigator.storage.getDirectory());
  });
}
