import { existsSync, readdirSync } from "node:fs";
import { beforeAll, expect, test } from "vitest";
import { startWith } from "./testing/startPhones";

const [phones, ana] = await startWith("Ana", "Ben");
beforeAll(async () => {
  await ana.press("New chat");
  await ana.press(/^Ben /);
});

test("a sticker is cut out of a photo, and nothing else of that is kept", async () => {
  const { folder } = ana.phone;
  await ana.press("Stickers");
  await ana.press("Make a sticker from a photo");
  await ana.answer("a photo", phones.inGallery("dog.jpg"));
  await ana.see("Cut out of your photo, on this phone.");
  await ana.press("Save to my stickers");
  await ana.see("Saved to your stickers");
  expect(existsSync(`${folder}/files/subject.png`)).toBe(false);
  const cache = readdirSync(`${folder}/cache`, { recursive: true, withFileTypes: true });
  expect(cache.filter((entry) => entry.isFile())).toEqual([]);
});
