import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, test } from "vitest";
import { confirm, press, row } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;
/** Until then the page hears nothing of the service. */
let answers = Promise.withResolvers<void>();

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 3, chats: 2, messages: 40 });
  page = await app.openPhone("ana");
  await signIn(page, app.addressOf("ana"), "p001");
  await page.route("**/v1/**", async (route) => {
    await answers.promise;
    await route.continue().catch(() => {}); // the page may have left meanwhile
  });
});
afterAll(() => app.close());
beforeEach(() => {
  answers = Promise.withResolvers();
});
afterEach(() => answers.resolve());

test("a chat that has yet to come says so", async () => {
  await row(page, "Person 2").click();
  await page.getByLabel("Loading…").filter({ visible: true }).waitFor(); // once, or this fails
  answers.resolve();
  await message("Message 38").waitFor();
  await page.getByLabel("Loading…").waitFor({ state: "detached" });
  await page.goBack();
});

test("a known chat opens without an answer", async () => {
  await press(page, "New chat");
  await page.getByText("@p002").click(); // the list below has their chat under the same name
  await message("Message 40").waitFor();
  await page.goBack();
});

test("a chat is muted, and gone, as soon as somebody wants that", async () => {
  await row(page, "Person 2").click({ button: "right" });
  await press(page, "Mute notifications");
  await press(page, "8 hours");
  await page.getByRole("button", { name: /^Person 2 .*Muted/ }).waitFor();
  await row(page, "Person 2").click({ button: "right" });
  await press(page, "Delete chat");
  await confirm(page, "Delete chat");
  await row(page, "Person 2").waitFor({ state: "detached" });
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
  await page.getByLabel(words).or(page.getByText(words)).filter({ visible: true }).first().waitFor();
});

function message(text: string) {
  return page.getByLabel(new RegExp(`^Message options: ${text}\\b`));
}
