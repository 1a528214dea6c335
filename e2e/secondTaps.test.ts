/*
 * Checks that the second of two quick taps doesn't press the button that the first one brought up
 * in the same place. Each row of the table names the buttons that lead to a screen, the one to tap
 * twice, and the one that must be left unpressed. All rows use one page and one chat, whose live
 * share is started beforehand because two rows need it running.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, test } from "vitest";
import { fingerOn } from "./testing/finger";
import { press, say, startChat } from "./testing/pages";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let chat: string;

beforeAll(async () => {
  app = await startApp();
  [ana] = await Promise.all(["Ana", "Ben"].map(app.newcomer));
  await ana.context().grantPermissions(["geolocation"]);
  await ana.context().setGeolocation({ latitude: 52.52, longitude: 13.4 });
  const photo = { name: "a.jpg", mimeType: "image/jpeg", buffer: await ana.screenshot({ type: "jpeg" }) };
  // Answers each file chooser that the page opens with the same photo, so the rows can press
  // "Gallery" like any other button.
  ana.on("filechooser", (chooser) => chooser.setFiles(photo));
  await startChat(ana, "Ben");
  await say(ana, "Hello");
  chat = ana.url();
  await press(ana, "Chat map");
  await press(ana, "Share for 1 hour");
  await ana.getByText("Sharing your live location").first().waitFor();
});
afterAll(() => app.close());

const PHOTO = ["Attach", "Gallery"];

test.each([
  { way: PHOTO, button: "Send 1 photo", next: "Send" }, // what was half-written waits
  { way: [...PHOTO, "Crop photo"], button: "Done", next: "Send 1 photo" },
  { way: ["Message options: Hello", "Select"], button: "Star", next: "Chat map" }, // and no call rings
  { way: ["Chat map"], button: "Change time", next: "Share for 8 hours" },
  { way: ["Chat map"], button: "Stop sharing", next: "Share for 1 hour" },
  { way: [], button: "Stickers", next: "Send Hi sticker" },
  {
    way: ["Ben, details", "Encryption"],
    button: "They match: mark as verified",
    next: "Clear verification",
  },
])("who taps $button twice presses nothing that comes in its place", async ({ way, button, next }) => {
  const finger = await fingerOn(ana);
  // Pressing `next` at the end of a round can also restore what the following round needs: "Share
  // for 1 hour" starts the stopped share again, and "Clear verification" takes the mark back.
  for (const ms of [150, 350]) {
    await ana.goto(chat);
    await ana.getByLabel("Message", { exact: true }).fill("I have to tell you");
    for (const step of way) await named(step).click();
    // A trial click waits until the button is visible, still and uncovered, but doesn't press it;
    // only then is its place worth measuring. In the second round the message already has its
    // star, hence the optional "Un".
    await named(`(Un)?${button}`).click({ trial: true });
    const { x, y, width, height } = (await named(`(Un)?${button}`).boundingBox())!;
    await finger.tapTwice({ x: x + width / 2, y: y + height / 2 }, ms);
    // Leaves time for a wrongly taken second tap to show its effect.
    await ana.waitForTimeout(1000);
    await named(next).click({ timeout: 5000 }); // it is still there
    // The button also has to work for a later, deliberate press, and not just ignore taps.
    await named(next).waitFor({ state: "hidden" });
  }
});

/**
 * The name is used as a pattern for the beginning of a label, in either case, so `(Un)?` works and
 * longer labels fit too.
 */
function named(name: string) {
  return ana.getByRole("button", { name: new RegExp(`^${name}`, "i") }).last();
}
