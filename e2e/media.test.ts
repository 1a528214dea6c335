import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { atRest } from "./testing/atRest";
import { press, startGroup } from "./testing/pages";
import { signIn, signInAgain } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
/** Two devices of one person. */
let ben: Page;
let tablet: Page;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 2, chats: 1, messages: 1 });
  ben = await app.openPhone("ben");
  const phrase = await signIn(ben, app.addressOf("ben"), "p002");
  tablet = await app.openPhone("ben-tablet");
  await signInAgain(tablet, app.addressOf("ben-tablet"), "p002", phrase);
  ana = await app.openPhone("ana");
  await signIn(ana, app.addressOf("ana"), "p001");
  await app.camera.pointAt(ana.locator("body")); // before a chat looks for one
  await ana.getByRole("button", { name: /^Person 2/ }).click();
  for (const page of [ben, tablet]) await page.getByRole("button", { name: /^Person 1/ }).click();
});
afterAll(() => app.close());

test("a view-once photo is seen on one device, and from then on nowhere else", async () => {
  await pickPhotos(1);
  await ana.getByRole("switch", { name: "View once" }).click();
  await press(ana, "Send a view-once photo");

  const card = (page: Page, status = "") => page.getByLabel(`View-once photo${status}`, { exact: true });
  await card(tablet).waitFor();
  await card(ben).click();
  await ben.getByRole("img", { name: "View-once photo" }).waitFor();

  // While it is still on the screen: the tablet must not open it meanwhile.
  await card(tablet, ", opened").waitFor();
  await card(ana, ", opened").waitFor();
  await ben.keyboard.press("Escape");
  await card(ben, ", opened").waitFor();
  for (const page of [ben, tablet]) await expect.poll(() => openedFiles(page)).toEqual([]);
});

test("the photos of a message are turned like pages, but not while one is looked at closely", async () => {
  await pickPhotos(3);
  await press(ana, "Send 3 photos");
  await ben.getByRole("button", { name: "Photo 2 of 3" }).click();
  const place = (text: string) => ben.getByRole("heading", { name: text }).waitFor();
  await place("2 of 3");
  await ben.keyboard.press("ArrowRight");
  await place("3 of 3");

  const photo = ben.getByRole("img", { name: "Photo 3 of 3" });
  const width = async () => (await photo.boundingBox())!.width;
  const whole = await width();
  await photo.dblclick();
  await expect.poll(width).toBe(2.5 * whole);
  await atRest(width); // only then the viewer knows
  await ben.keyboard.press("ArrowLeft");
  await photo.dblclick();
  await expect.poll(width).toBe(whole);
  await place("3 of 3");
  await ben.keyboard.press("ArrowLeft");
  await place("2 of 3");
  await ben.keyboard.press("Escape");
  await ben.getByLabel("Message", { exact: true }).waitFor();
});

test("a video message is filmed only while the person looks, and what was said until then is kept", async () => {
  const live = await watchCamera(ana);
  await press(ana, "Attach");
  await press(ana, "Video message");
  await press(ana, "Record a video message");
  await ana.getByText(/^0:(0[2-9]|[1-5]\d) \/ 1:00$/).waitFor();
  expect(await live()).toBe(2);

  await look(ana, "hidden");
  await expect.poll(live).toBe(0);
  await look(ana, "visible");
  await press(ana, "Send video message");
  await ben.getByRole("button", { name: /^Play video message, 0:\d\d$/ }).waitFor();
});

test("a video arrives without the place where it was filmed, and a photo with its small picture", async () => {
  const uploads: string[] = [];
  ana.on("request", (request) => {
    if (request.method() === "POST" && request.url().endsWith("/v1/media")) uploads.push(request.url());
  });
  const place = "+52.5163+013.3777/";
  const box = (kind: string, content: string) =>
    `\0\0\0${String.fromCharCode(8 + content.length)}${kind}${content}`;
  const film = box("ftyp", "isom") + box("mdat", "sights and sounds") + box("moov", box("udta", place));
  const file = { name: "film.mp4", mimeType: "video/mp4", buffer: Buffer.from(film) };
  await (await openGallery()).setFiles([await somePhoto(), file]);
  await press(ana, "Send 1 photo and 1 video");

  const video = ben.getByRole("button", { name: "Video", exact: true }).last();
  await atRest(() => video.boundingBox()); // the photo beside it takes its place
  await video.click();
  await expect.poll(() => everyFile(ben)).toContain("sights and sounds");
  expect(await everyFile(ben)).not.toContain(place);
  expect(uploads).toHaveLength(3);
  await ben.keyboard.press("Escape");
});

test("photos that come late wait for the chat for which they were picked", async () => {
  const choosing = await openGallery();
  await ana.goBack();
  await startGroup(ana, "Trip", "Person 2");
  await ana.getByLabel("Message", { exact: true }).waitFor();
  await choosing.setFiles([await somePhoto()]);
  await ana.waitForTimeout(1000);
  expect(await ana.getByLabel("Caption").count()).toBe(0);

  await ana.goBack();
  await ana.getByRole("button", { name: /^Person 2/ }).click();
  await ana.getByRole("heading", { name: "Person 2" }).last().waitFor();
  await ana.getByLabel("Caption").fill("For you only");
  await press(ana, "Send 1 photo");
  await ben.getByText("For you only").waitFor();
});

async function pickPhotos(count: number) {
  const choosing = await openGallery();
  const photo = await somePhoto();
  await choosing.setFiles(Array.from({ length: count }, () => photo));
}

async function openGallery() {
  await press(ana, "Attach");
  const choosing = ana.waitForEvent("filechooser");
  await press(ana, "Gallery");
  return choosing;
}

async function somePhoto() {
  return { name: "a.jpg", mimeType: "image/jpeg", buffer: await ana.screenshot({ type: "jpeg" }) };
}

/** Plain copies of sealed files. */
function openedFiles(page: Page) {
  return page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith("file:cache/opened")));
}

/** All that the app has stored on this device, as text. */
function everyFile(page: Page) {
  return page.evaluate(async () => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle("files");
    const texts: string[] = [];
    for await (const file of folder.values()) {
      if (file.kind === "file") texts.push(await (await (file as FileSystemFileHandle).getFile()).text());
    }
    return texts.join();
  });
}

/** Answers how many of them run: the camera and the microphone. */
async function watchCamera(page: Page) {
  const tracks = await page.evaluateHandle(() => {
    const all: MediaStreamTrack[] = [];
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (wish) => {
      const stream = await open(wish);
      all.push(...stream.getTracks());
      return stream;
    };
    return all;
  });
  return () => tracks.evaluate((all) => all.filter(({ readyState }) => readyState === "live").length);
}

/** What the system tells a page when another one comes to the front. */
async function look(page: Page, state: "hidden" | "visible") {
  await page.evaluate((state) => {
    Object.defineProperty(document, "visibilityState", { configurable: true, value: state });
    document.dispatchEvent(new Event("visibilitychange"));
  }, state);
}
