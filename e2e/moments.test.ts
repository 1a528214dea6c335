import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { hold } from "./testing/hold";
import { press, say } from "./testing/pages";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let [ana, ben, cleo]: Page[] = [];

beforeAll(async () => {
  app = await startApp();
  [ana, ben, cleo] = await Promise.all(["Ana", "Ben", "Cleo"].map(app.newcomer));
});
afterAll(() => app.close());

test("a moment for close friends is seen and answered by them, and by nobody else", async () => {
  await press(ana, "Share a Moment");
  const choosing = ana.waitForEvent("filechooser");
  await press(ana, "Library");
  const buffer = await ana.screenshot({ type: "jpeg" });
  await (await choosing).setFiles([{ name: "lake.jpg", mimeType: "image/jpeg", buffer }]);
  await ana.getByLabel("Add a caption…").fill("Our secret lake");
  await ana.getByRole("radio", { name: "Close friends" }).click();
  await ana.getByRole("link", { name: "Edit list" }).click();
  await ana.getByRole("checkbox", { name: /^Ben/ }).click();
  await press(ana, "Save · 1");
  await ana.getByText("End-to-end encrypted: not even Tolvex’s server can see it.").waitFor();
  await press(ana, "Share Moment");

  await press(ben, "Ana's Moment");
  await expect.poll(() => widthOf(ben, "Our secret lake")).toBeGreaterThan(0);
  await press(ben, "React 🔥");
  await Promise.all([
    ana.getByText("Ben reacted 🔥 to your Moment").waitFor(),
    press(ben, "Reply to Ana"), // at once: the Moment goes after five seconds
  ]);
  await say(ben, "Wait for me");
  await ana.getByRole("button", { name: /^Ben .*Wait for me/ }).waitFor();

  await press(ana, "Your Moment");
  await ana.getByRole("button", { name: /1 view · 💬 1/ }).click();
  await ana.getByText("Viewed by").waitFor();

  await press(cleo, "New chat"); // she has heard of everything by now
  expect(await cleo.getByText("Ana's Moment").count()).toBe(0);
  const [moment] = app.controls!.state({ table: "moments" });
  expect(JSON.stringify(moment)).not.toContain("secret");
});

test("a moment that its maker deletes also goes from the screen of somebody who holds it there", async () => {
  for (const [page, name] of [
    [cleo, "cleo"],
    [ben, "ben"],
  ] as const)
    await page.goto(app.addressOf(name));
  await press(cleo, "Share a Moment");
  await press(cleo, "Write something");
  await cleo.getByLabel("Say something…").fill("I quit my job");
  const sharing = await hold(cleo, "moments");
  await press(cleo, "Share Moment");
  await sharing.isAsked;
  expect(await cleo.getByRole("radio", { name: "Close friends" }).isDisabled()).toBe(true); // too late
  await sharing.release();

  await press(ben, "Cleo's Moment");
  await ben.getByText("I quit my job").waitFor();
  await ben.mouse.move(200, 400);
  await ben.mouse.down();
  await press(cleo, "Your Moment");
  await press(cleo, "Delete Moment");
  await press(cleo, "Delete");
  await cleo.getByText("Moment deleted").waitFor();
  await expect.poll(() => ben.getByText("I quit my job").count()).toBe(0);
});

test("a reaction that comes just as the next moment does is taken for neither", async () => {
  for (const [button, words] of [
    ["Share a Moment", "I have a new job"],
    ["Share a new Moment", "It is at sea"],
  ]) {
    await press(cleo, button);
    await press(cleo, "Write something");
    await cleo.getByLabel("Say something…").fill(words);
    await press(cleo, "Share Moment");
    await cleo.getByLabel("Say something…").waitFor({ state: "detached" });
  }
  await press(ben, "Cleo's Moment");
  await ben.getByText("I have a new job").waitFor();
  expect(await ben.evaluate(hitsAfterNext)).toEqual({ atOnce: false, later: true });
});

/** Whether a tap would react, once the next moment is there. In the page: it stays for five seconds only. */
async function hitsAfterNext() {
  const button = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!;
  const { x, y, width, height } = button("React ❤️").getBoundingClientRect();
  const isHit = () => button("React ❤️").contains(document.elementFromPoint(x + width / 2, y + height / 2));
  button("Next").click();
  await new Promise((drawn) => setTimeout(drawn));
  const atOnce = isHit();
  await new Promise((noticed) => setTimeout(noticed, 1500));
  return { atOnce, later: isHit() };
}

/** Of the picture itself: 0 until it could be opened. */
function widthOf(page: Page, name: string): Promise<number> {
  return page.getByRole("img", { name }).evaluate((picture) => (picture as HTMLImageElement).naturalWidth);
}
