/*
 * Measures how soon the next moment shows after a tap, and how even the frames are while the view
 * is pulled down. Two friends share photos first, and their pages are closed before the reader's
 * is measured. The reader steps through one friend's photos and on to the other's, then stays
 * there for the pulling. Captions tie it together: sharing writes them, and the timer finds each
 * picture by them.
 */
import type { Page } from "playwright-core";
import { fingerOn } from "../../e2e/testing/finger";
import { press } from "../../e2e/testing/pages";
import { signIn } from "../../e2e/testing/signIn";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { drawPhotos } from "./photoChat";
import { onStage, partOf, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;

const PHOTOS = 6;
const ROUNDS = 5;

/** Watching what friends share, on a phone's processor. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    service.controls?.seed({ people: 3, chats: 2, messages: 1 });
    const [reader, ...friends] = await Promise.all(["p001", "p002", "p003"].map((name) => phone(name)));
    await signIn(reader, service.url, "p001");
    // The reader is p001, so place 0 signs in as p002 and place 1 as p003.
    for (const [place, friend] of friends.entries()) await signIn(friend, service.url, `p00${place + 2}`);
    const photos = await drawLargePhotos(reader, PHOTOS);
    // The last to share is the first in the row.
    await share(friends[1], photos.slice(-1), "Last");
    // All but the last, so five photos here, with the captions "Photo 1" to "Photo 5".
    await share(friends[0], photos.slice(0, -1), "Photo");
    for (const friend of friends) await friend.close();

    await press(reader, "Person 2's Moment");
    await slowDown(reader);
    await reader.waitForTimeout(2000);
    const turns: number[] = [];
    // The view opens at "Photo 1", so the loop taps its way from 2 to 5. The step to "Last 1"
    // leads over to the other friend and counts as the fifth.
    for (let next = 2; next < PHOTOS; next++) turns.push(await turn(reader, `Photo ${next}`));
    turns.push(await turn(reader, "Last 1"));
    report({ name: "the next moment begins to appear, after the tap", ms: partOf(turns, 0.5), limitMs: 150 });

    const finger = await fingerOn(reader);
    const [gaps, floors]: number[][] = [[], []];
    // In turns, so that a busy moment of the machine meets both.
    for (let round = 0; round < ROUNDS; round++) {
      // The frames are watched from before the first pull on, and the result is awaited after the
      // sixth.
      const pulling = reader.evaluate(() => probes.gapsFor(1));
      for (let pull = 0; pull < 6; pull++) await finger.drag({ x: 200, y: 300 }, { x: 0, y: 100 });
      gaps.push(partOf(await pulling, 0.95));
      // Lets the view come to rest, as the next measurement is the floor of a still one.
      await reader.waitForTimeout(500);
      floors.push(partOf(await reader.evaluate(() => probes.gapsFor(1)), 0.95));
    }
    const [ms, floorMs] = [partOf(gaps, 0.5), partOf(floors, 0.5)];
    report({ name: "frame gap, 95 of 100, pulled down or still", ms, floorMs, goal: 1.2 });
  });
}

/** As large as phones make them for a moment. */
async function drawLargePhotos(page: Page, count: number): Promise<Buffer[]> {
  const wall = await page.context().newPage();
  // Each drawn photo is stretched over this whole area and photographed again, which gives a large
  // JPEG from a small picture.
  await wall.setViewportSize({ width: 1536, height: 2048 });
  const photos: Buffer[] = [];
  for (const photo of await drawPhotos(page, count)) {
    await wall.setContent(
      `<img src="${photo}" style="position: fixed; inset: 0; width: 100%; height: 100%">`,
    );
    photos.push(await wall.screenshot({ type: "jpeg", quality: 85 }));
  }
  await wall.close();
  return photos;
}

async function share(page: Page, photos: Buffer[], name: string) {
  for (const [place, buffer] of photos.entries()) {
    await press(page, "Share a new Moment");
    const choosing = page.waitForEvent("filechooser");
    await press(page, "Library");
    await (await choosing).setFiles([{ name: "photo.jpg", mimeType: "image/jpeg", buffer }]);
    const caption = page.getByLabel("Add a caption…");
    await caption.fill(`${name} ${place + 1}`);
    await press(page, "Share Moment");
    // The caption field goes away once the moment is shared; the next round must not start while
    // it is still open.
    await caption.waitFor({ state: "detached" });
  }
}

async function turn(page: Page, caption: string): Promise<number> {
  const appearing = page.evaluate((name) => {
    // Defined inside the callback, because the page knows nothing of this module.
    const isSeen = () => {
      const picture = document.querySelector<HTMLImageElement>(`img[alt="${name}"]`);
      // A picture that is missing or not fully loaded counts as invisible. Otherwise the opacities
      // of it and everything around it are multiplied: 0.5 inside 0.1 gives 0.05 and is seen, 0.1
      // inside 0.1 gives 0.01 and is not.
      let opacity = picture?.complete ? 1 : 0;
      for (let part: Element | null = picture; part; part = part.parentElement) {
        opacity *= Number(getComputedStyle(part).opacity);
      }
      return opacity > 0.02;
    };
    return probes.msFromNext("pointerup", isSeen);
  }, caption);
  await press(page, "Next");
  const ms = await appearing;
  // The change to the next picture may run on after it was first seen; the pause keeps it out of
  // the next turn.
  await page.waitForTimeout(1500);
  return ms;
}
