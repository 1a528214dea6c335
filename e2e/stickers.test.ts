/*
 * Checks stickers made from photos: that one stays with the chat in which it was begun, and that
 * it arrives whole and can be kept by whoever receives it. The hook seeds the server, signs in Ana
 * and Ben and opens their common chat on both pages. The tests share these pages, and the second
 * relies on the first having returned Ana to that chat with no sticker left open.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { press, say } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;

beforeAll(async () => {
  app = await startApp();
  // Three people and two chats, so that Ana has someone besides Ben to whom she can forward.
  app.controls!.seed({ people: 3, chats: 2, messages: 1 });
  ben = await app.openPhone("ben");
  await signIn(ben, app.addressOf("ben"), "p002");
  ana = await app.openPhone("ana");
  await signIn(ana, app.addressOf("ana"), "p001");
  await ana.getByRole("button", { name: /^Person 2/ }).click();
  await ben.getByRole("button", { name: /^Person 1/ }).click();
});
afterAll(() => app.close());

test("a sticker whose photo comes late waits for the chat for which it is made", async () => {
  const choosing = ana.waitForEvent("filechooser");
  await press(ana, "Stickers");
  await press(ana, "Make a sticker from a photo");
  // The chooser is held open without a file while Ana goes on to another chat.
  const chooser = await choosing;
  await say(ana, "Ask her");
  await ana.getByLabel("Message options: Ask her").click();
  await press(ana, "Forward");
  await ana.getByRole("dialog").getByRole("button", { name: "Person 3" }).click();
  // Shows that forwarding has led to the chat with Person 3, so the photo now arrives in the wrong
  // place.
  await ana.getByText("p003").waitFor();

  await chooser.setFiles({
    name: "a.jpg",
    mimeType: "image/jpeg",
    buffer: await ben.screenshot({ type: "jpeg" }),
  });
  // `count` doesn't wait, so a sticker that opens here by mistake gets two seconds to do so.
  await ana.waitForTimeout(2000);
  expect(await ana.getByText("New sticker").count()).toBe(0);
  // Back in Ben's chat the sticker has to be waiting, although its photo came while another chat
  // was open.
  await ana.goBack();
  await ana.getByRole("img", { name: "Your new sticker" }).waitFor();
  // Discards it, so that the next test starts without an open sticker.
  await ana.keyboard.press("Escape");
  await ana.getByText("New sticker").waitFor({ state: "detached" });
});

test("a sticker made from a photo is sent, and kept on the other side", async () => {
  const choosing = ana.waitForEvent("filechooser");
  await press(ana, "Stickers");
  await press(ana, "Make a sticker from a photo");
  const buffer = await ben.screenshot({ type: "jpeg" });
  await (await choosing).setFiles({ name: "a.jpg", mimeType: "image/jpeg", buffer });
  await ana.getByRole("img", { name: "Your new sticker" }).waitFor();
  await press(ana, "Send");

  const received = ben.getByRole("img", { name: /^Sticker/ });
  // The picture can be there before its data is, so the width is asked for until it has been
  // decoded.
  await expect.poll(() => widthOf(received.locator("img"))).toBe(512);
  await received.click({ button: "right" });
  await press(ben, "Save to my stickers");
  await ben.getByText("Saved to your stickers").waitFor();
  for (const page of [ana, ben]) {
    await press(page, "Stickers");
    await page.getByRole("button", { name: "Send your sticker" }).waitFor();
    // A `blob:` address belongs to data that the page itself holds. `evaluate` throws when more
    // than one element fits, so each dialog has to show exactly one such sticker.
    await expect.poll(() => widthOf(page.getByRole("dialog").locator('[src^="blob:"]'))).toBe(512);
  }
});

/** In pixels, once it is there: a broken picture has none. */
function widthOf(picture: ReturnType<Page["locator"]>) {
  return picture.evaluate((image: HTMLImageElement) => image.naturalWidth);
}
