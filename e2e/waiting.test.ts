import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { press, row } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

const LATE_MS = 5000;
/** By then it has to be said that something is on its way, if it isn't there. */
const LOOK_AFTER_MS = 2000;

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 3, chats: 2, messages: 40 });
  page = await app.openPhone("ana");
  await signIn(page, app.addressOf("ana"), "p001");
  await page.route("**/v1/**", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, LATE_MS));
    await route.continue().catch(() => {}); // the page may have left meanwhile
  });
});
afterAll(() => app.close());

test("a chat that has yet to come says so", async () => {
  await row(page, "Person 2").click();
  await page.waitForTimeout(LOOK_AFTER_MS);
  expect(await page.getByLabel("Loading…").filter({ visible: true }).count()).toBe(1);
  await message("Message 38").waitFor();
  await page.getByLabel("Loading…").waitFor({ state: "detached" });
  await page.goBack();
});

test("a known chat opens without an answer", async () => {
  await press(page, "New chat");
  await page.getByText("@p002").click(); // the list below has their chat under the same name
  await message("Message 40").waitFor({ timeout: LOOK_AFTER_MS });
  await page.goBack();
  await page.goBack();
});

test("a chat is muted, and gone, as soon as somebody wants that", async () => {
  await row(page, "Person 2").click({ button: "right" });
  await press(page, "Mute notifications");
  await press(page, "8 hours");
  await page.getByRole("button", { name: /^Person 2 .*Muted/ }).waitFor({ timeout: LOOK_AFTER_MS });
  await row(page, "Person 2").click({ button: "right" });
  await press(page, "Delete chat");
  await press(page, "Delete chat");
  await row(page, "Person 2").waitFor({ state: "detached", timeout: LOOK_AFTER_MS });
});

test.each([
  ["/moments/close-friends", "Loading…"],
  ["/passkeys", "Loading…"],
  ["/media/00000000-0000-7000-8000-000000000000", "Loading…"],
])("%s says that it waits", async (path, words) => {
  await page.evaluate((next) => {
    history.pushState(null, "", next);
    dispatchEvent(new PopStateEvent("popstate"));
  }, path);
  await page.waitForTimeout(LOOK_AFTER_MS);
  const said = page.getByLabel(words).or(page.getByText(words)).filter({ visible: true });
  expect(await said.count()).toBeGreaterThan(0);
});

function message(text: string) {
  return page.getByLabel(new RegExp(`^Message options: ${text}\\b`));
}
