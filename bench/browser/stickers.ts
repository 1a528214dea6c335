/*
 * Measures the sticker tray with 500 imported stickers: how fast it opens, how fast a search shows
 * a match, and how evenly it scrolls beside a plain list of the same pictures. The order matters:
 * the import comes first and at full speed, timing the opening leaves the tray closed, so it is
 * opened again for the search, and the search ends with an empty field, so that scrolling meets
 * the whole tray.
 */
import { readFileSync } from "node:fs";
import { zipSync } from "fflate";
import type { Page } from "playwright-core";
import { press } from "../../e2e/testing/pages";
import { signIn } from "../../e2e/testing/signIn";
import { utf8 } from "../../src/crypto/primitives";
import { STICKER_IDS } from "../../src/foundation/rules/stickerValues";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import type * as PlainPictures from "./plainPictures";
import { bundle, onStage, partOf, scrollingGaps, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;
/**
 * The name that `bundle` gives the script added to the plain page. It exists there only.
 */
declare const pictures: typeof PlainPictures;

const STICKERS = 500;
const ROUNDS = 5;
/**
 * Read as soon as the module loads, with paths that count from the working directory.
 */
const PICTURES = STICKER_IDS.map((id) => readFileSync(`assets/art-built/stickers/${id}.webp`));

/** As many own stickers as there can be, on a phone's processor. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    service.controls?.seed({ people: 2, chats: 1, messages: 3 });
    const page = await phone("collector");
    await signIn(page, service.url, "p001");
    await page.getByRole("button", { name: "Person 2" }).first().click();
    await page.route("**/v1/media", (route) => route.abort()); // their backup would run meanwhile
    await importStickers(page);
    await slowDown(page);

    report({ name: `the tray with ${STICKERS} own stickers`, ms: await opening(page), limitMs: 300 });
    await press(page, "Stickers");
    report({ name: "finding some of them, after the last letter", ms: await finding(page), limitMs: 100 });
    await page.mouse.move(0, 0); // fingers don't hover over what they scroll
    // Strings, because the files themselves can't be read from the page. `show` repeats them until
    // there are 500.
    const files = PICTURES.map((picture) => `data:image/webp;base64,${picture.toString("base64")}`);
    const gaps = await scrollingGaps(page, async (plain) => {
      await plain.addScriptTag({ content: await bundle("bench/browser/plainPictures.jsx", "pictures") });
      await plain.evaluate(
        ([files, count]) =>
          pictures.show(files, count, { columns: 4, look: { height: 83, margin: 6, width: 83 } }),
        [files, STICKERS] as const,
      );
    });
    report({ name: "frame gap, 95 of 100, scrolling them", ...gaps, goal: 1.2 });
  });
}

async function importStickers(page: Page) {
  // Waits from before the click that opens the chooser, and is awaited only after it.
  const choosing = page.waitForEvent("filechooser");
  await press(page, "Stickers");
  await press(page, "Import stickers");
  await press(page, "Choose files");
  await (await choosing).setFiles({
    name: "stickers.zip",
    mimeType: "application/zip",
    buffer: Buffer.from(archive()),
  });
  await page.getByText(`${STICKERS} stickers added to My stickers`).waitFor({ timeout: 120_000 });
  await page.waitForTimeout(3000); // they are still being written to the disk
}

/** No two files are the same, and each tenth sticker laughs. */
function archive(): Uint8Array {
  // The pictures repeat, but the text added after each one's bytes holds its index, which makes
  // every file different. Stickers 0, 10, 20 and so on up to 490 laugh, 50 in all.
  const files = Array.from({ length: STICKERS }, (_, index) => {
    const about = utf8(`${index} "emojis":["${index % 10 === 0 ? "😂" : "🐱"}"]`);
    return [`${index}.webp`, Buffer.concat([PICTURES[index % PICTURES.length], about])];
  });
  // Stored without compressing, as WebP is compressed already.
  return zipSync(Object.fromEntries(files), { level: 0 });
}

/** Until the first of them are in sight. */
async function opening(page: Page): Promise<number> {
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.waitForTimeout(1500);
    // Not awaited yet: the promise settles only after the tap below, so waiting here would never
    // end.
    const isThere = page.evaluate(() =>
      probes.msFromNext("pointerup", () => {
        const picture = document.querySelector<HTMLImageElement>('[src^="blob:"]');
        return picture?.complete === true && picture.getBoundingClientRect().bottom < innerHeight;
      }),
    );
    await press(page, "Stickers");
    rounds.push(await isThere);
    await page.keyboard.press("Escape");
    // The next round must find no tray left, or its pictures would count as there at once.
    await page.getByRole("dialog").waitFor({ state: "detached" });
  }
  return partOf(rounds, 0.5);
}

async function finding(page: Page): Promise<number> {
  const field = page.getByLabel("Search stickers");
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Nothing matches this, which clears the finds of the round before. Then the caret goes to the
    // start and Delete takes the "x" away, so "jaja" is left after a single key, and that key
    // starts the clock.
    await field.fill("xjaja");
    await page.getByText("No stickers for").waitFor();
    await field.press("Home");
    const isThere = page.evaluate(() =>
      probes.msFromNext("keydown", () => document.querySelector('[aria-label="Send your sticker"]') !== null),
    );
    await field.press("Delete");
    rounds.push(await isThere);
  }
  await field.fill("");
  // Of 5 rounds, the third fastest.
  return partOf(rounds, 0.5);
}
