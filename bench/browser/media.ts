/*
 * Measures a chat full of photos, then, on a stage of its own, a file of 100 MB. Each figure with
 * a goal has a floor taken beside it: a chat of as many texts, a plain page with the same photos,
 * or the transfer without the app's code. Preparing the photo chat leaves the page at the list of
 * chats, where each measured opening begins and ends. Some of the helpers are exported for use
 * elsewhere.
 */
import type { Page } from "playwright-core";
import { press } from "../../e2e/testing/pages";
import { signIn } from "../../e2e/testing/signIn";
import { PAGE_HEADERS } from "../../service/pages";
import { api } from "../../src/foundation/endpoints";
import { setApiUrl } from "../../src/foundation/serverAddress";
import { report } from "../report";
import type * as FilePage from "./filePage";
import type * as PageProbes from "./pageProbes";
import { drawPhotos, sendPhotos } from "./photoChat";
import type * as PlainPictures from "./plainPictures";
import {
  bundle,
  friendOnline,
  mostHeldDuring,
  onStage,
  partOf,
  type Stage,
  scrollingGaps,
  slowDown,
} from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;
/**
 * These two exist in a page only after their bundle has been added to it; using them earlier
 * throws.
 */
declare const pictures: typeof PlainPictures;
declare const files: typeof FilePage;

const PHOTOS = 2000;
const FILE_BYTES = 100_000_000;
/**
 * Less than half of the file, so a page that held it whole would miss the limit.
 */
const MOST_HELD_MB = 40;
const ROUNDS = 5;

/** A chat full of photos, and a file as large as they may be, on a phone's processor. */
export async function main() {
  await onStage(async (stage) => {
    const { page, photos } = await phoneWithPhotos(stage, PHOTOS);
    await slowDown(page);

    // Both chats hold the same number of messages, so what the second takes longer is due to the
    // photos.
    const texts = await opening(page, "Person 3", `Message ${PHOTOS}`);
    const ms = await opening(page, "Person 2", `Photo ${PHOTOS}`);
    report({ name: `a chat of ${PHOTOS} photos, beside one of texts`, ms, floorMs: texts, goal: 1.2 });

    // The openings end at the list, and both the sending and the scrolling need the chat itself.
    await openChat(page, "Person 2");
    report({ name: "a picked photo, in the chat after its sending", ms: await sending(page), limitMs: 300 });
    const gaps = await scrollingGaps(page, (plain) => showPictures(plain, photos));
    report({ name: "frame gap, 95 of 100, scrolling up those photos", ...gaps, goal: 1.2 });
  });
  await onStage(reportLargeFile);
}

/** They are stored, and both chats have been open before. */
export async function phoneWithPhotos(stage: Stage, count: number) {
  const { service, phone } = stage;
  const seed = (messages: number) => service.controls?.seed({ people: 3, chats: 2, messages });
  seed(1);
  const page = await phone("reader");
  await signIn(page, service.url, "p001");
  // Forty different pictures are drawn, and the messages are made from these.
  const photos = await drawPhotos(page, 40);
  await page.goto(`${service.url}/passkeys`); // a page without chats, which would be drawn again all the time
  seed(count);
  const { friend, chatId } = await friendOnline(stage);
  await sendPhotos(friend, chatId, photos, count);
  await page.goto(service.url);
  // The last one comes first. What comes after a look at the chat is unread, and the chat would open there again.
  await page.getByLabel(`${count} unread messages`).first().waitFor({ timeout: 120_000 });
  // Opened once beforehand, so that neither has unread messages nor is seen for the first time
  // when it is timed.
  for (const name of ["Person 3", "Person 2"]) {
    await page.waitForTimeout(1500);
    await openChat(page, name);
    await page.getByLabel("Message", { exact: true }).waitFor();
    await page.waitForTimeout(2000);
    // Where the first unread message is far up, it opens there, on a busy machine late.
    const jump = page.getByRole("button", { name: "Jump to latest messages" });
    // The button need not be there. Then the click gives up after ten seconds, and the failure is
    // swallowed on purpose, since the chat already stands at its end.
    await jump.click({ timeout: 10_000 }).catch(() => {});
    await page.waitForTimeout(3000);
    await page.goBack();
  }
  return { page, photos };
}

async function opening(page: Page, name: string, lastText: string): Promise<number> {
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.waitForTimeout(1500);
    // Started before the tap, which it has to see, and awaited after it. The pause above lies
    // outside the figure.
    const isThere = page.evaluate((text) => probes.msFromTapTo(text), lastText);
    await openChat(page, name);
    rounds.push(await isThere);
    await page.goBack();
  }
  return partOf(rounds, 0.5);
}

/** The floor for scrolling through photos. */
export async function showPictures(
  plain: Page,
  photos: string[],
  options?: Parameters<typeof pictures.show>[2],
) {
  await plain.addScriptTag({ content: await bundle("bench/browser/plainPictures.jsx", "pictures") });
  // evaluate passes a single argument, so the three travel as one array. Inside the callback,
  // files means the photos and not the global of that name.
  await plain.evaluate(([files, count, look]) => pictures.show(files, count, look), [
    photos,
    PHOTOS,
    options,
  ] as const);
}

export function openChat(page: Page, name: string) {
  return page.getByRole("button", { name }).first().click();
}

/** From the tap on "Send" on. */
async function sending(page: Page): Promise<number> {
  // A picture of the page itself serves as the photo. The bytes are the same in each round; the
  // caption is what tells the rounds apart.
  const buffer = await page.screenshot({ type: "jpeg" });
  const rounds: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await press(page, "Attach");
    // Waited for before the press that opens the chooser, or the event could be missed.
    const choosing = page.waitForEvent("filechooser");
    await press(page, "Gallery");
    await (await choosing).setFiles({ name: "a.jpg", mimeType: "image/jpeg", buffer });
    await page.getByLabel("Caption").fill(`Sent ${round}`);
    // Whatever is prepared after choosing gets a second to finish, as the figure starts with the
    // tap on "Send 1 photo".
    await page.waitForTimeout(1000);
    const isThere = page.evaluate((text) => probes.msFromTapTo(text), `Sent ${round}`);
    await press(page, "Send 1 photo");
    rounds.push(await isThere);
    await page.waitForTimeout(2000);
  }
  return partOf(rounds, 0.5);
}

async function reportLargeFile({ service, phone }: Stage) {
  service.controls?.seed({ people: 1 });
  const page = await phone("files");
  await page.route("**/empty", (route) =>
    route.fulfill({ headers: PAGE_HEADERS, contentType: "text/html", body: "" }),
  );
  await page.goto(`${service.url}/empty`);
  await page.addScriptTag({ content: await bundle("bench/browser/filePage.ts", "files") });
  // This sets the address for the login, which is sent from this process. The page has a copy of
  // the module of its own and sets its address in start.
  await setApiUrl(service.url);
  const device = { platform: "web" as const, name: "Browser", appVersion: "1.7.0" };
  const { token } = await api.auth.login({ username: "p001", password: "password", device });
  await page.evaluate(([token, bytes]) => files.start(token, bytes), [token, FILE_BYTES] as const);

  const rounds: Record<"byApp" | "bare", Awaited<ReturnType<typeof files.bare>>[]> = { byApp: [], bare: [] };
  let mostHeld = 0;
  for (let round = 0; round < ROUNDS; round++) {
    // One after the other within a round, so that a slow moment of the machine is likely to meet
    // both.
    for (const way of ["byApp", "bare"] as const) {
      await page.waitForTimeout(2000); // what is still written to the disk
      const running = page.evaluate((name) => files[name](), way);
      // The transfer is already running when the memory is watched. The bare way is watched too,
      // so that both run under the same conditions, but its memory is not kept.
      const held = await mostHeldDuring(page, running);
      if (way === "byApp") mostHeld = Math.max(mostHeld, held);
      rounds[way].push(await running);
    }
  }
  for (const [step, name] of [
    ["sending", "sealing and uploading 100 MB"],
    ["opening", "downloading and opening 100 MB"],
  ] as const) {
    // For one step at a time, the middle of five rounds by the app and the middle of five without
    // it.
    const [ms, floorMs] = [rounds.byApp, rounds.bare].map((all) =>
      partOf(
        all.map((one) => one[step]),
        0.5,
      ),
    );
    report({ name, ms, floorMs, goal: 1.3 });
  }
  reportHeld("memory that the page holds for it", mostHeld);
}

export function reportHeld(name: string, mb: number) {
  // Judged before rounding: exactly 40 is within the limit, while 40.4 is printed as 40 and still
  // missed.
  const verdict = mb <= MOST_HELD_MB ? "" : "  MISSED";
  console.log(`${name.padEnd(48)}${mb.toFixed(0).padStart(9)} MB  limit ${MOST_HELD_MB} MB${verdict}`);
}
