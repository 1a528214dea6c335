import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { press } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 2, chats: 1, messages: 1 });
  ben = await app.openPhone("ben");
  await signIn(ben, app.addressOf("ben"), "p002");
  ana = await app.openPhone("ana");
  await signIn(ana, app.addressOf("ana"), "p001");
  await ana.getByRole("button", { name: /^Person 2/ }).click();
  await ben.getByRole("button", { name: /^Person 1/ }).click();
});
afterAll(() => app.close());

test("a sticker made from a photo is sent, and kept on the other side", async () => {
  const choosing = ana.waitForEvent("filechooser");
  await press(ana, "Stickers");
  await press(ana, "Make a sticker from a photo");
  const buffer = await ben.screenshot({ type: "jpeg" });
  await (await choosing).setFiles({ name: "a.jpg", mimeType: "image/jpeg", buffer });
  await ana.getByRole("img", { name: "Your new sticker" }).waitFor();
  await press(ana, "Send");

  const received = ben.getByRole("img", { name: /^Sticker/ });
  await expect.poll(() => widthOf(received.locator("img"))).toBe(512);
  await received.click({ button: "right" });
  await press(ben, "Save to my stickers");
  await ben.getByText("Saved to your stickers").waitFor();
  for (const page of [ana, ben]) {
    await press(page, "Stickers");
    await page.getByRole("button", { name: "Send your sticker" }).waitFor();
    await expect.poll(() => widthOf(page.getByRole("dialog").locator('[src^="blob:"]'))).toBe(512);
  }
});

/** In pixels, once it is there: a broken picture has none. */
function widthOf(picture: ReturnType<Page["locator"]>) {
  return picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
}
