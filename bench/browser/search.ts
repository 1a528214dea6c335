/*
 * Times a search through messages, then the export, opening and scrolling of a chat's photos, each
 * half on a stage of its own. For search and opening, a probe is first set up on the page, a key
 * or tap from here starts its clock, and the painted result stops it. The export runs before the
 * page is slowed down, so its seconds are those of the machine itself.
 */
import { statSync } from "node:fs";
import type { Page } from "playwright-core";
import { report } from "../report";
import { phoneWithMessages } from "./chat";
import { openChat, phoneWithPhotos, reportHeld, showPictures } from "./media";
import type * as PageProbes from "./pageProbes";
import { mostHeldDuring, onStage, partOf, scrollingGaps, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;
declare const found: Promise<number>;
declare const gaps: Promise<number[]>;

const PAUSE_MS = 150;
const ROUNDS = 7;
const PHOTOS = 5000;
const CELL = { height: 136, margin: 1, width: 136 };

/** Finding things and what a chat holds, on a phone's processor. */
export async function main() {
  await onStage(async (stage) => {
    const page = await phoneWithMessages(stage);
    await page.goto(`${stage.service.url}/search`);
    await slowDown(page);
    for (const text of ["t", "bo", "train coast", "72118"]) await reportSearch(page, text);
  });
  await onStage(async (stage) => {
    const { page, photos } = await phoneWithPhotos(stage, PHOTOS);
    await openChat(page, "Person 2");
    await page.getByLabel("Message", { exact: true }).waitFor();
    await page.goto(`${page.url().split("?")[0]}/info`);
    // No time limit, as thousands of photos may take long to come.
    await page.getByText(`${PHOTOS} photos and videos`).waitFor({ timeout: 0 }); // the newest come last
    await reportExport(page);
    await slowDown(page);
    await reportMedia(page, photos);
  });
}

async function reportSearch(page: Page, text: string) {
  const field = page.getByLabel("Search messages");
  const times: number[] = [];
  const longest: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Clears what the round before found, or the probe would see it at once and stop too early.
    await field.fill("");
    await page.waitForTimeout(1500);
    await page.evaluate(() => {
      const isFound = () => !!document.elementFromPoint(200, 170)?.closest('[role="button"]');
      // The gaps are recorded from now on for 0.8 s, so they cover the key, the typing and the
      // first results, not only the time until something is found.
      Object.assign(window, { found: probes.msFromNext("keydown", isFound), gaps: probes.gapsFor(0.8) });
    });
    await page.keyboard.press("Shift"); // the clock starts with a key, and the whole text comes at once
    await page.keyboard.insertText(text);
    // The pause is taken off: 230 ms from the key to the paint count as 80.
    times.push((await page.evaluate(() => found)) - PAUSE_MS);
    longest.push(Math.max(...(await page.evaluate(() => gaps))));
  }
  report({ name: `finds for "${text}", after the pause`, ms: partOf(times, 0.5), limitMs: 200 });
  report({ name: "the longest gap between frames meanwhile", ms: partOf(longest, 0.5), limitMs: 50 });
}

/** They have been in sight before, as most of them have. */
async function reportMedia(page: Page, photos: string[]) {
  const row = page.getByRole("button", { name: "Media, links and files" });
  const times: number[] = [];
  // One round more than `ROUNDS`: the first is left out of the result below, which leaves 7, and
  // the middle one is the fourth.
  for (let round = 0; round <= ROUNDS; round++) {
    await row.waitFor();
    await page.waitForTimeout(2000);
    await page.evaluate(() => {
      const isShown = (x: number, y: number) => {
        const picture = document.elementFromPoint(x, y)?.closest('[role="button"]')?.querySelector("img");
        // A picture that failed to load is `complete` as well, but has no width.
        return picture?.complete && picture.naturalWidth > 0;
      };
      // Looks at four places, left and right, near the top and near the bottom, so that one early
      // picture isn't enough.
      const areThere = () => [100, 300].every((x) => [250, innerHeight - 100].every((y) => isShown(x, y)));
      Object.assign(window, { found: probes.msFromNext("pointerup", areThere) });
    });
    await row.click();
    times.push(await page.evaluate(() => found));
    // The last round stays with the media, which are scrolled next.
    if (round < ROUNDS) await page.goBack();
  }
  report({
    name: `the media of a chat with ${PHOTOS} photos`,
    ms: partOf(times.slice(1), 0.5),
    limitMs: 400,
  });
  const frames = await scrollingGaps(page, (plain) =>
    showPictures(plain, photos, { columns: 3, look: CELL }),
  );
  report({ name: "frame gap, 95 of 100, scrolling through them", ...frames, goal: 1.2 });
}

/** Everything that an export can hold: its photos are more than the archive takes. */
async function reportExport(page: Page) {
  await page.getByRole("button", { name: /^Export chat/ }).click();
  // Listens before the click, so that the download can't be missed. The same promise tells
  // `mostHeldDuring` when to stop looking.
  const download = page.waitForEvent("download", { timeout: 0 });
  await page.getByRole("button", { name: "Include media" }).click();
  const startedAt = performance.now();
  const held = await mostHeldDuring(page, download, { clearsFirst: true });
  // `path()` waits until the file is whole, so the seconds include writing it.
  const { size } = statSync(await (await download).path());
  const seconds = ((performance.now() - startedAt) / 1000).toFixed(0);
  reportHeld(`memory held to export ${(size / 1e6).toFixed(0)} MB, in ${seconds} s`, held);
}
