/*
 * Measures how soon a wanted text appears, how much JavaScript that takes, and how long the gaps
 * between frames grow while the page is busy. Two pages live through the whole run: one stays
 * signed out and serves the first start and the typing, the other signs in and serves the rest.
 * The steps in main depend on each other, because a later measurement starts from the screen that
 * the one before it left open. Work in the page is begun by an evaluate call, and the figures end
 * in report.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { gzipSync } from "node:zlib";
import type { Locator, Page, Request } from "playwright-core";
import { signIn } from "../../e2e/testing/signIn";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { onStage, partOf, scrollingGaps, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;

const ROUNDS = 5;
/**
 * In thousands of bytes, as packedKb counts them, not in 1,024s.
 */
const FIRST_SCREEN_KB = 750;

/** The way to the first screen, and what every screen is made of, on a phone's processor. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    service.controls?.seed({ people: 1001, chats: 30, messages: 3 });
    const newcomer = await phone("newcomer");
    await slowDown(newcomer);
    await reportStart(newcomer, service.url, "signed out", "I have an invite code");

    // Signing in and the first load run at full speed. The page is slowed only afterwards, so the
    // waiting here stays short and reportStart alone meets the slow processor.
    const friend = await phone("friend");
    await signIn(friend, service.url, "p001");
    await friend.getByText("Message 3").first().waitFor();
    await friend.waitForTimeout(3000);
    await slowDown(friend);
    await reportStart(friend, service.url, "signed in", "Message 3");

    await friend.getByRole("button", { name: "New chat" }).click();
    // The floor found while scrolling is kept for the later frame reports too, since reportFrames
    // closes over it. With a floor of 16.7 ms, a gap of 20 ms gives a ratio of 1.198 and just
    // meets the goal of 1.2.
    const { ms, floorMs } = await scrollingGaps(friend);
    const reportFrames = (doing: string, ms: number) =>
      report({ name: `frame gap, 95 of 100, ${doing}`, ms, floorMs, goal: 1.2 });
    reportFrames("scrolling 1,000 people", ms);

    // Leaves what the New chat button opened, because sheetGaps looks for Person 2 on the screen
    // before it.
    await friend.goBack();
    const [opening, dragging] = await sheetGaps(friend);
    reportFrames("opening a sheet", opening);
    reportFrames("dragging a sheet", dragging);
    reportFrames("typing in a field", await typingGap(newcomer, service.url));
    reportFrames("confetti", await confettiGap(friend));
  });
}

/** With all files in the browser's cache. */
async function reportStart(page: Page, address: string, who: string, text: string) {
  const times: number[] = [];
  let kb = 0;
  // This load isn't timed. It fills the cache that the rounds below rely on.
  await page.goto(address);
  for (let round = 0; round < ROUNDS; round++) {
    await page.waitForTimeout(3000); // what comes after the first screen shall be there too
    const scripts: Request[] = [];
    const note = (request: Request) => void (/\.js$/.test(request.url()) && scripts.push(request));
    page.on("request", note);
    // Waits only until the new document has begun. Waiting for its load event could let the text
    // appear before the probe looks for it.
    await page.goto(address, { waitUntil: "commit" });
    const [ms, startedAt] = await page.evaluate(
      async (wanted) => [await probes.msToText(wanted), performance.timeOrigin],
      text,
    );
    page.off("request", note);
    times.push(ms);
    // Both times count from the epoch, so they can be compared. If the page began at 10,000 and
    // the text came after 800 ms, a script asked for at 10,500 counts and one at 10,900 doesn't.
    // The value is replaced in each round, so the report shows the last one.
    kb = packedKb(scripts.filter((script) => script.timing().startTime < startedAt + ms));
  }
  report({ name: `first screen, ${who}`, ms: partOf(times, 0.5), limitMs: 2000 });
  const verdict = kb <= FIRST_SCREEN_KB ? "" : "  MISSED";
  console.log(
    `${`its JavaScript, ${who}`.padEnd(48)}${kb.toFixed(0).padStart(9)} KB  limit ${FIRST_SCREEN_KB} KB${verdict}`,
  );
}

/**
 * Sizes come from the built files in the folder that PAGES names, since a script from the cache
 * has no transfer to measure. Each file is packed by itself, and one that was asked for twice
 * counts once.
 */
function packedKb(scripts: Request[]): number {
  const files = new Set(scripts.map((script) => decodeURIComponent(new URL(script.url()).pathname)));
  const sizes = [...files].map((file) => gzipSync(readFileSync(join(process.env.PAGES!, file))).length);
  return sizes.reduce((sum, size) => sum + size, 0) / 1000;
}

async function sheetGaps(page: Page): Promise<[opening: number, dragging: number]> {
  const openings: number[] = [];
  const draggings: number[] = [];
  await page.bringToFront();
  // Found once for all rounds, so the row has to be in the same place again after each sheet
  // closes.
  const row = await middleOf(page.getByText("Person 2").first());
  for (let round = 0; round < ROUNDS; round++) {
    openings.push(await gapDuring(page, 1, () => page.mouse.click(...row, { button: "right" })));
    const [x, y] = await middleOf(page.getByRole("dialog").getByRole("heading"));
    await page.mouse.move(x, y);
    await page.mouse.down();
    draggings.push(
      await gapDuring(page, 1, async () => {
        // The sine runs to 2.95, so the pointer goes about 60 pixels down and comes back to about
        // 11 below its start before the button is let go.
        for (let step = 0; step < 60; step++) await page.mouse.move(x, y + 60 * Math.sin(step / 20));
      }),
    );
    await page.mouse.up();
    await page.keyboard.press("Escape");
    // The next round looks for a dialog again and must not find the old one on its way out.
    await page.getByRole("dialog").waitFor({ state: "detached" });
  }
  return [partOf(openings, 0.5), partOf(draggings, 0.5)];
}

/** Clicks go there by the bare mouse: looking for the element would keep the page busy. */
async function middleOf(element: Locator): Promise<[x: number, y: number]> {
  // The element has to be visible, as a hidden one has no box. A box at x 20 that is 100 wide
  // gives 70.
  const box = await element.boundingBox();
  return [box!.x + box!.width / 2, box!.y + box!.height / 2];
}

async function typingGap(page: Page, address: string): Promise<number> {
  await page.goto(`${address}/login`);
  await page.bringToFront();
  const field = page.getByLabel("Username");
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Emptying the field also focuses it, which the bare keyboard below needs. The 26 letters and
    // spaces at 70 ms take about 1.8 seconds and so fit into the 2 that are measured.
    await field.fill("");
    rounds.push(
      await gapDuring(page, 2, () => page.keyboard.type("somebody who types quickly", { delay: 70 })),
    );
  }
  return partOf(rounds, 0.5);
}

async function confettiGap(page: Page): Promise<number> {
  await page.bringToFront();
  await page.getByText("Person 2").first().click();
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.getByLabel("Message", { exact: true }).fill("Happy birthday!");
    await page.getByRole("button", { name: "Send" }).click();
    await page.waitForTimeout(500); // the message is seen first
    // Nothing is done here: the frames are watched while the confetti runs by itself.
    rounds.push(await gapDuring(page, 2.4, async () => {}));
    await page.waitForTimeout(1000);
  }
  return partOf(rounds, 0.5);
}

/** The gap between frames that 95 of 100 stay under in that time. */
async function gapDuring(page: Page, seconds: number, act: () => Promise<unknown>): Promise<number> {
  // Not awaited yet, so that the page counts frames while act runs. Awaited here, it would measure
  // a page at rest. What act does after the given seconds is no longer counted.
  const gaps = page.evaluate((duration) => probes.gapsFor(duration), seconds);
  await act();
  return partOf(await gaps, 0.95);
}
