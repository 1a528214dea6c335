/*
 * Checks that search finds an old message among 300 and that it can be answered from where it was
 * found. A single page, signed in as a seeded person, is prepared by the hook, which waits for the
 * newest message so that the history is there before anything is searched.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { press, say } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  page = await app.openPhone("reader");
  const seed = (messages: number) => app.controls?.seed({ people: 2, chats: 1, messages });
  seed(1);
  await signIn(page, app.url, "p001");
  seed(300); // they come with the next connection
  await page.goto(app.url);
  await page
    .getByText(/^Message 300/)
    .first()
    .waitFor();
});
afterAll(() => app.close());

test("a word from long ago leads to its message, which can be answered there", async () => {
  await press(page, "Search");
  // "message 12" also fits the start of "Message 129", while "MESSAGE 123" rules it out. The
  // capitals show that case makes no difference.
  await page.getByLabel("Search messages").fill("message 12");
  await page.getByRole("button", { name: /Message 129/ }).waitFor();
  await page.getByLabel("Search messages").fill("MESSAGE 123");
  await page.getByRole("button", { name: /Message 129/ }).waitFor({ state: "detached" });
  await page.getByRole("button", { name: /Message 123/ }).click();

  const found = page.getByLabel(/^Message options: Message 123/);
  await found.click({ button: "right" });
  await press(page, "Reply");
  await say(page, "I still think so");
  const answer = page.locator("[data-message]").filter({ hasText: "I still think so" }).last();
  // The typed answer doesn't contain this text, so it can only come from the message that is
  // quoted with it.
  await expect.poll(() => answer.textContent()).toContain("Message 123");
});
