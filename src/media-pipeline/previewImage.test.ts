import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { fileStore } from "../platform/fileStore";
import { pictureScaler } from "../platform/pictureScaler";
import { stagePreviewImage, stageThumb } from "./previewImage";
import { releaseStaged, resolveStaged, stageForUpload } from "./staging";
import { readFile, writeFile } from "./testing/files";

const PICTURE = "a picture";

let server: Server;
let headers: NodeJS.Dict<string | string[]> = {};

beforeAll(async () => {
  server = createServer((request, answer) => {
    headers = request.headers;
    const sendMore = () => {
      // Writes until the buffer is full, and "drain" starts it again. The answer never ends, so
      // the download has to stop by itself once it has read more than 8 MiB.
      while (answer.write(Buffer.alloc(65_536)));
    };
    if (request.url !== "/endless.jpg") {
      answer.end(request.url === "/photo.jpg" ? PICTURE : "<html>no picture</html>");
      return;
    }
    answer.on("drain", sendMore);
    sendMore();
  });
  // Port 0 lets the system choose a free one; `stage` asks for it when it builds an address.
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready));
});

afterAll(() => {
  // The server's own close waits for open connections, and one with an unfinished answer could
  // hold it up.
  server.closeAllConnections();
  server.close();
});

beforeEach(() => {
  // Node has nothing that reads pictures.
  vi.spyOn(pictureScaler, "toJpeg").mockImplementation(async (place, longestEdge) => {
    // Reads what was really downloaded, so the HTML page fails here although it came with status
    // 200.
    if (Buffer.from(await readFile(place)).toString() !== PICTURE) throw new Error("No picture");
    // The width repeats the edge that was asked for, so the 800 expected below shows which limit
    // was passed on.
    return { uri: await writeFile("cache/made.jpg", "smaller"), width: longestEdge, height: 600 };
  });
});

const stage = (name: string) =>
  stagePreviewImage(`http://127.0.0.1:${(server.address() as AddressInfo).port}/${name}`);

test.each(["endless.jpg", "page.html"])("gives up %s and leaves no file behind", async (name) => {
  expect(await stage(name)).toBeNull();
  expect(headers.authorization).toBeUndefined();
  expect([...fileStore.list("cache"), ...fileStore.list("documents")]).toEqual([]);
});

test("nothing stays of the small picture of a photo that isn't sent after all", async () => {
  const photo = stageForUpload(await writeFile("cache/photo.jpg", PICTURE), "photo");
  const thumb = await stageThumb(photo);
  // The small picture is staged as a file of its own, so both references have to be released.
  for (const uri of [thumb!.uri, photo]) releaseStaged(uri);
  expect([...fileStore.list("cache"), ...fileStore.list("documents")]).toEqual([]);
});

test("a picture lies ready for its upload, smaller, and nothing else stays", async () => {
  const image = await stage("photo.jpg");
  expect(image).toMatchObject({ mime: "image/jpeg", width: 800, height: 600 });
  // The text is that of the scaled file, not of the download.
  expect(Buffer.from(await readFile(resolveStaged(image!.uri))).toString()).toBe("smaller");
  expect(fileStore.list("cache")).toEqual([]);
});
