import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { atRest } from "./testing/atRest";
import { fingerOn } from "./testing/finger";
import { press, say, startChat } from "./testing/pages";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;

beforeAll(async () => {
  app = await startApp();
  [ana, ben] = await Promise.all(["Ana", "Ben"].map(app.newcomer));
  await startChat(ana, "Ben");
  await say(ana, "Wait for the photos");
  await ben.getByRole("button", { name: /^Ana / }).click();
});
afterAll(() => app.close());

test("an album sent without a connection arrives whole, and nothing moves when its pictures come", async () => {
  await press(ana, "Attach");
  const choosing = ana.waitForEvent("filechooser");
  await press(ana, "Gallery");
  const photo = { name: "a.jpg", mimeType: "image/jpeg", buffer: await ana.screenshot({ type: "jpeg" }) };
  await (await choosing).setFiles([photo, photo, photo]);
  await ana.getByLabel("Caption").fill("The way to the lake");
  await ana.context().setOffline(true);
  await press(ana, "Send 3 photos");
  await expect.poll(() => picturesOn(ana)).toBe(3);

  let letThrough = () => {};
  const pause = new Promise<void>((resolve) => {
    letThrough = resolve;
  });
  await ben.route("**/v1/media/*", async (route) => {
    await pause;
    await route.continue();
  });
  await ana.context().setOffline(false);
  const caption = ben.getByText("The way to the lake");
  const place = await atRest(() => caption.boundingBox()); // it makes an entrance
  expect(await picturesOn(ben)).toBe(0);
  letThrough();
  await expect.poll(() => picturesOn(ben)).toBe(3);
  expect(await caption.boundingBox()).toEqual(place);
});

test("a finger turns the photos to the side, and closes them downwards", async () => {
  await ben.getByRole("button", { name: "Photo 1 of 3" }).click();
  await ben.getByRole("img", { name: "Photo 1 of 3" }).waitFor();
  const finger = await fingerOn(ben);
  await expect
    .poll(async () => {
      await finger.drag({ x: 300, y: 400 }, { x: -200, y: 10 });
      return ben.getByText("3 of 3", { exact: true }).count();
    })
    .toBe(1);
  await expect
    .poll(async () => {
      await finger.drag({ x: 200, y: 300 }, { x: 0, y: 250 });
      return ben.getByLabel("Message", { exact: true }).isVisible();
    })
    .toBe(true);
});

/** Those of an album that can be seen. */
function picturesOn(page: Page) {
  return page
    .getByRole("button", { name: /^Photo \d of 3$/ })
    .locator("img")
    .evaluateAll((pictures) => pictures.filter((one) => (one as HTMLImageElement).naturalWidth > 0).length);
}
