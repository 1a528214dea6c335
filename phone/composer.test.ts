import { readdirSync } from "node:fs";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Person } from "./testing/Person";
import { startPhones } from "./testing/startPhones";

let phones: Awaited<ReturnType<typeof startPhones>>;
let ana: Person;
let ben: Person;
let photo: string;
let video: string;

beforeAll(async () => {
  phones = await startPhones();
  photo = phones.inGallery("photo.jpg");
  video = phones.inGallery("video.mp4", "video");
  [ana, ben] = await phones.newcomers("Ana", "Ben");
  await ana.press("New chat");
  await ana.press(/^Ben /);
});
afterAll(() => phones.close());

test("a photo is turned, cut and drawn on, and no copy of it is left behind", async () => {
  await pick(photo);
  await ana.press("Rotate photo");
  await ana.press("Crop photo");
  await ana.press("Square");
  await ana.press("Done");
  await ana.press("Draw on the photo");
  await ana.press("Add emoji");
  await ana.press("🎉");
  await ana.press("Done");
  await ana.see("Crop photo");
  await ana.write("Caption", "From the beach");
  await ana.press("Send 1 photo");
  await ben.see(/From the beach/);
  expect(copies()).toEqual([]);
});

test("a video is cut, and whoever thinks better of it leaves nothing behind", async () => {
  await pick(video);
  await ana.press("Cut video");
  const { screen } = ana.phone.app;
  screen.emit(await ana.see("Start of the cut"), "topAccessibilityAction", { actionName: "increment" });
  await ana.see("0:01 kept");
  await ana.press("Done");
  await ana.see("Remove this video");
  expect(copies()).toHaveLength(2); // what was kept, and its still
  ana.phone.pressBack();
  await ana.see("Attach");
  expect(copies()).toEqual([]);
});

test("what was picked for a locked chat waits unseen until its owner is back", async () => {
  await ana.press("Ben, details");
  const { screen } = ana.phone.app;
  const lock = await ana.see("Lock chat", ({ kind }) => kind === "AndroidSwitch");
  screen.emit(lock, "topChange", { value: true });
  await ana.answer("the owner", true);
  ana.phone.pressBack();

  // The picker alone sends the app to the background, which locks the chat.
  await openGallery();
  ana.phone.question?.answer(photo);
  await ana.answer("the owner", true);
  await ana.write("Caption", "For you only");
  ana.phone.leave();
  ana.phone.open();
  await ana.answer("the owner", false);
  await ana.seeNoMore("Caption");
  await ana.press("Unlock");
  await ana.answer("the owner", true);
  await ana.press("Send 1 photo");
  await ben.see(/For you only/);
});

async function pick(file: string) {
  await openGallery();
  await ana.answer("a photo", file);
}

async function openGallery() {
  await ana.press("Attach");
  await ana.press("Gallery");
  await expect.poll(() => ana.phone.question?.about).toBe("a photo");
}

/** Made on the way to a message. Those of sent ones lie in folders of their own. */
function copies() {
  const entries = readdirSync(`${ana.phone.folder}/cache`, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => entry.isFile() && !/opened|files/.test(entry.parentPath))
    .map(({ name }) => name);
}
