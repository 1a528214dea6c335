/*
 * Drives the photo composer in a browser page, from picking files to what ends up in the service's
 * store. The app and one signed-in page, standing in the chat with Person 2, are shared, so each
 * test goes on from where the one before left the page. `pick` opens the composer with files made
 * in memory, `uploaded` reads the newest blob straight from the store, and `look` decodes it in
 * the page and names the colours at chosen places. The last test spoils the upload route and the
 * stored files of that page, so it has to stay last.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { goBack, press } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

/** One pixel of nothing. */
const CLEAR = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNkAAIAAAoAAv/lxKUAAAAASUVORK5CYII=",
  "base64",
);

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  // Nobody but the reader has keys, so what is sent can be looked at on the service.
  app.controls!.seed({ people: 2, chats: 1, messages: 1 });
  page = await app.openPhone("reader");
  await signIn(page, app.addressOf("reader"), "p001");
  await page.getByRole("button", { name: /^Person 2/ }).click();
});
afterAll(() => app.close());

test("a photo is sent as it was turned, cut, drawn on and written on, and tells nothing else", async () => {
  // The quarters run red, green, blue, yellow from the top left to the bottom right. One turn
  // clockwise makes 1600 × 1200 into 1200 × 1600, with blue above yellow in the left half and red
  // above green in the right.
  const photo = await photoOf(["#E02020", "#20A020", "#2020E0", "#E0E020"]);
  await pick({ name: "a.jpg", mimeType: "image/jpeg", buffer: withExif(photo) });

  await press(page, "Rotate photo");
  await press(page, "Crop photo");
  const frame = await boxOf("Crop frame");
  // Four pixels inside the bottom right corner, so that the pointer takes hold of the frame and
  // not of what lies beside it. Moving left by half the width with the height unchanged keeps the
  // left half: 600 × 1600.
  const [right, bottom] = [frame.x + frame.width - 4, frame.y + frame.height - 4];
  await drag([right, bottom], [right - frame.width / 2, bottom]);
  await press(page, "Done");

  await press(page, "Draw on the photo");
  await page.getByRole("radio", { name: "White" }).click();
  const { x, y, width, height } = await boxOf("Photo to draw on");
  // The stroke runs at a quarter of the height from 20% to 80% of the width, so the sample taken
  // at [0.5, 0.25] falls on its middle.
  await drag([x + width * 0.2, y + height * 0.25], [x + width * 0.8, y + height * 0.25]);
  await press(page, "Add text");
  await page.keyboard.type("Hi");
  await page.keyboard.press("Enter");
  await press(page, "Done");

  await page.getByLabel("Caption").fill("Look");
  await page.keyboard.press("Enter");
  await page.getByText("Look").last().waitFor();

  const sent = await uploaded();
  // `withExif` put this word into the picked file, so finding its bytes here would mean that the
  // camera's facts had travelled along.
  expect(sent.includes("Exif")).toBe(false);
  const seen = await look(sent, { top: [0.5, 0.1], stroke: [0.5, 0.25], bottom: [0.5, 0.9] });
  expect(seen.size).toEqual([600, 1600]);
  expect(seen.colors).toEqual({ top: "blue", stroke: "white", bottom: "yellow" });
  // Only every second pixel in both directions is tried, so 100 hits stand for about 400 white
  // pixels. The stroke lies above the band that is counted and can't add to them.
  expect(seen.whiteInText).toBeGreaterThan(100);
});

test("a damaged file doesn't keep the others back, and nothing transparent turns black", async () => {
  // Twenty bytes keep the beginning of the PNG but none of its pixels, so it can't be decoded.
  const [clear, damaged] = [CLEAR, CLEAR.subarray(0, 20)].map((buffer, index) => ({
    ...{ name: `${index}.png`, mimeType: "image/png", buffer },
  }));
  // The damaged file goes first, so that its failure comes before the good one has had its turn.
  // The button then has to count one photo, not two.
  await pick(damaged, clear);
  await page.getByText("This photo could not be opened.").waitFor();
  await press(page, "OK");
  await press(page, "Send 1 photo");
  // Until this upload arrives, the newest blob is still the 600 × 1600 photo of the test above, so
  // the whole look is repeated. `toMatchObject` leaves `whiteInText` out of the comparison.
  await expect
    .poll(async () => look(await uploaded(), { all: [0, 0] }))
    .toMatchObject({ size: [1, 1], colors: { all: "white" } });
});

test("nobody's photos are left out because they are many", async () => {
  // One more than the 20 that the message below is expected to hold, so the photos can't all fit
  // into a single one.
  const photos = Array.from({ length: 21 }, (_, index) => `${index}.png`);
  await pick(...photos.map((name) => ({ name, mimeType: "image/png", buffer: CLEAR })));
  await press(page, "Send 21 photos");
  await expect.poll(() => page.getByLabel("Message options: 📷 20 photos").count()).toBe(1);
});

test("a browser's back button asks before a caption is lost", async () => {
  await pick({ name: "a.png", mimeType: "image/png", buffer: CLEAR });
  await page.getByLabel("Caption").fill("The lake at seven");
  // Stepping back is tried twice: Cancel has to keep the composer with its caption, and Leave has
  // to close it and bring the chat's own message field back.
  goBack(page);
  await press(page, "Cancel");
  await page.getByText("Leave without sending?").waitFor({ state: "detached" });
  expect(await page.getByLabel("Caption").inputValue()).toBe("The lake at seven");
  goBack(page);
  await press(page, "Leave");
  await page.getByLabel("Caption").waitFor({ state: "detached" });
  await page.getByLabel("Message", { exact: true }).waitFor();
});

test("a dropped photo that browsers can't show goes only after a yes", async () => {
  // The event is made inside the page, where a script can fill a DataTransfer with a file. It
  // bubbles, so a handler further up gets it too, and it points at the top left corner of the
  // field.
  const drop = () =>
    page.getByLabel("Message", { exact: true }).evaluate((field) => {
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(["a photo"], "sea.heic", { type: "image/heic" }));
      const { x: clientX, y: clientY } = field.getBoundingClientRect();
      field.dispatchEvent(new DragEvent("drop", { bubbles: true, dataTransfer, clientX, clientY }));
    });
  await drop();
  await press(page, "Cancel");
  await page.getByText("Send sea.heic").waitFor({ state: "detached" });
  // After Cancel the name must be nowhere, neither in the question nor as a message. This has to
  // be read before the second drop brings it back.
  expect(await page.getByText("sea.heic").count()).toBe(0);
  await drop();
  // Looked up within the dialog, so that a Send button of the chat behind it can't be pressed
  // instead.
  await page.getByRole("dialog").getByRole("button", { name: "Send", exact: true }).click();
  await page.getByText("sea.heic", { exact: true }).waitFor();
});

test("a photo that the browser has lost is not offered to be sent again", async () => {
  await pick({ name: "a.png", mimeType: "image/png", buffer: CLEAR });
  // Set before sending, so that the upload fails. The route stays with the page through the reload
  // below, which keeps a second try from succeeding there.
  await page.route("**/v1/media", (route) => route.abort());
  await press(page, "Send 1 photo");
  await page.getByLabel("Caption").waitFor({ state: "detached" });
  // Removes the stored files of the outbox and answers how many there were. The photo may be
  // stored a little after sending, so this is repeated until it has removed exactly one.
  const lose = () => {
    const files = Object.keys(localStorage).filter((key) => key.startsWith("file:documents/outbox"));
    for (const file of files) localStorage.removeItem(file);
    return files.length;
  };
  await expect.poll(() => page.evaluate(lose)).toBe(1);
  // Drops what the page still holds in memory, so that it has to look for the file in storage and
  // finds none.
  await page.reload();
  await page.getByText("Not sent · the file is gone").waitFor();
});

async function pick(...files: { name: string; mimeType: string; buffer: Buffer }[]) {
  await press(page, "Attach");
  // The wait begins before the click that opens the chooser. Begun afterwards, it could miss the
  // event and run out of time.
  const choosing = page.waitForEvent("filechooser");
  await press(page, "Gallery");
  await (await choosing).setFiles(files);
  await page.getByLabel("Caption").waitFor();
}

async function boxOf(label: string) {
  // The box is null for an element that isn't visible, so callers have to open what they measure
  // first.
  return (await page.getByLabel(label).boundingBox())!;
}

async function drag(from: [number, number], to: [number, number]) {
  await page.mouse.move(...from);
  await page.mouse.down();
  // Five moves on the way instead of one jump, so that whatever follows the pointer sees a drag.
  await page.mouse.move(...to, { steps: 5 });
  await page.mouse.up();
}

/** A JPEG of 1600 × 1200, in up to four coloured quarters. */
async function photoOf(colors: string[]): Promise<Buffer> {
  // The function runs in the page and can't see variables of the test, so the colours are handed
  // over as an argument.
  const url = await page.evaluate((colors) => {
    const canvas = document.createElement("canvas");
    [canvas.width, canvas.height] = [1600, 1200];
    const context = canvas.getContext("2d")!;
    for (let quarter = 0; quarter < 4; quarter++) {
      context.fillStyle = colors[quarter % colors.length];
      // Quarter 3, for example, starts at x = 1 × 800 and y = 600, the bottom right. With fewer
      // than four colours, the remainder above starts again from the first.
      context.fillRect((quarter % 2) * 800, quarter < 2 ? 0 : 600, 800, 600);
    }
    return canvas.toDataURL("image/jpeg");
  }, colors);
  return Buffer.from(url.split(",")[1], "base64");
}

/** As cameras write down when and where a photo was taken. */
function withExif(jpeg: Buffer): Buffer {
  // These are 19 bytes. The length written into the segment counts its own two bytes as well, so
  // it is 21. Its upper byte is fixed at 0, which holds for up to 253 bytes of facts. The segment
  // goes right behind the two bytes that start a JPEG.
  const facts = Buffer.from("Exif\0\0taken at home");
  return Buffer.concat([
    jpeg.subarray(0, 2),
    Buffer.from([0xff, 0xe1, 0, facts.length + 2]),
    facts,
    jpeg.subarray(2),
  ]);
}

/** The file that the service got last. */
async function uploaded(): Promise<Buffer> {
  const { store } = app.service;
  const newest = () => store.first<{ view: string }>("select view from blobs order by id desc");
  // Waits only until there is a blob at all. A caller that needs a newer one than before has to
  // ask again, as the test with the damaged file does.
  await expect.poll(newest).toBeDefined();
  const { id, size } = JSON.parse(newest()!.view);
  return Buffer.from(store.files.read(id, 0, size));
}

/** What is at these places, given as fractions of width and height. */
function look<Place extends string>(jpeg: Buffer, places: Record<Place, number[]>) {
  return page.evaluate(
    async ({ url, places }) => {
      const picture = await createImageBitmap(await (await fetch(url)).blob());
      const context = new OffscreenCanvas(picture.width, picture.height).getContext("2d")!;
      context.drawImage(picture, 0, 0);
      const nameAt = (x: number, y: number) => {
        // Each channel counts as on above 150 and off otherwise, so small losses of JPEG don't
        // matter. #E0E020 is 224, 224, 32, which gives 1, 1, 0 and so 4 + 2 = 6, yellow.
        const [red, green, blue] = context.getImageData(x, y, 1, 1).data.map((part) => (part > 150 ? 1 : 0));
        return ["black", "blue", "green", "cyan", "red", "pink", "yellow", "white"][
          4 * red + 2 * green + blue
        ];
      };
      const size = [picture.width, picture.height];
      let whiteInText = 0;
      for (let x = 0; x < picture.width; x += 2) {
        // The band from 40% to 48% of the height is where the written text is expected. In a
        // picture of 600 × 1600 it covers y from 640 to 768.
        for (let y = picture.height * 0.4; y < picture.height * 0.48; y += 2) {
          if (nameAt(x, y) === "white") whiteInText++;
        }
      }
      // Fractions become pixels here: [0.5, 0.25] of 600 × 1600 is the point 300, 400.
      const colors = Object.entries(places).map(([place, [x, y]]) => [
        place,
        nameAt(x * picture.width, y * picture.height),
      ]);
      return { size, colors: Object.fromEntries(colors), whiteInText };
    },
    { url: `data:image/jpeg;base64,${jpeg.toString("base64")}`, places: places as Record<string, number[]> },
  );
}
