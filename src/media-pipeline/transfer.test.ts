/*
 * Checks uploads and downloads over real HTTP: which headers go out, how failures become an
 * ApiError, and when a transfer that stands still is given up. The tests share one blob server,
 * one photo and the global server address, and their order matters, since later ones point that
 * address elsewhere.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { setApiToken } from "../foundation/api";
import { apiUrl, setApiUrl } from "../foundation/serverAddress";
import { fileTransfer } from "../platform/fileTransfer";
import { mediaHeaders, mediaUrl } from "./mediaAddress";
import { startBlobServer } from "./testing/blobServer";
import { writeFile } from "./testing/files";
import { downloadFile, type Upload, uploadFile } from "./transfer";

let server: Awaited<ReturnType<typeof startBlobServer>>;
let photo: Upload;

beforeAll(async () => {
  server = await startBlobServer();
  await setApiUrl(server.url);
  setApiToken("token");
  photo = { uri: await writeFile("cache/photo.jpg", "photo"), mime: "image/jpeg", purpose: "attachment" };
});
afterAll(() => server.close());

test("the bare file goes out, with what is known about it in the headers", async () => {
  const reported: number[] = [];
  // A duration of 1234.6 is rounded to 1235. A width of 0 is still sent, while a height of null
  // leaves its header out.
  const upload = { ...photo, durationMs: 1234.6, width: 0, height: null, asIs: true };
  const { id } = await uploadFile(upload, (fraction) => reported.push(fraction));
  expect(server.blobs.get(id)?.toString()).toBe("photo");
  expect(reported.at(-1)).toBe(1);
  const { "x-height": height, ...headers } = server.uploads[0];
  expect(height).toBeUndefined();
  expect(headers).toMatchObject({
    authorization: "Bearer token",
    "content-type": "image/jpeg",
    "x-purpose": "attachment",
    "x-duration-ms": "1235",
    "x-width": "0",
    "x-as-is": "1",
  });
});

const tooLarge = JSON.stringify({ error: { code: "too_large", message: "Too large" } });
// An error in the body supplies code and message; without one, the defaults apply. Even a 200
// fails unless its body holds an id that is a string.
test.each([
  [413, tooLarge, { status: 413, code: "too_large", message: "Too large" }],
  [413, "", { status: 413, code: "internal", message: "Upload failed (413)" }],
  [200, "", { status: 200, code: "internal" }],
  [200, '{"id":null}', { status: 200, code: "internal" }],
])("an answer %i %j is a failure", async (status, body, error) => {
  server.refuse(status, body);
  await expect(uploadFile(photo)).rejects.toMatchObject({ name: "ApiError", ...error });
  server.refuse(null);
});

test("a missing file or server counts as the network's fault", async () => {
  const lost = { status: 0, code: "network", message: "Upload failed: could not reach the server" };
  // The blob server still runs here, so this failure comes from the file alone. Its unknown size
  // counts as 0 and passes the size check.
  await expect(uploadFile({ ...photo, uri: "cache/missing.jpg" })).rejects.toMatchObject(lost);
  // Nothing is expected to listen on this port. The address is not set back: the tests below set
  // their own or send nothing.
  await setApiUrl("http://127.0.0.1:1");
  await expect(uploadFile(photo)).rejects.toMatchObject(lost);
});

test.each([
  ["an upload", () => uploadFile(photo)],
  ["a download", () => downloadFile("b1", "cache/b1")],
])("%s that stands still for a minute ends", async (_what, start) => {
  // Takes the request and never answers.
  const silent = createServer(() => {}).listen(0, "127.0.0.1");
  await once(silent, "listening");
  await setApiUrl(`http://127.0.0.1:${(silent.address() as AddressInfo).port}`);
  // Only these two are faked, so the real connection goes on working. It must happen before the
  // start, or the standstill timer would be a real one.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  // Caught at once, so the rejection waits as a value until it is looked at.
  const outcome = start().catch((error) => error);
  // Once the request has arrived, the timer is surely set, and moving the clock can set it off.
  await once(silent, "request");
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(await outcome).toMatchObject({ status: 0, code: "network" });
  silent.closeAllConnections();
  silent.close();
});

test("an upload that moves may take as long as it needs", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const blob = { id: "b1" };
  vi.spyOn(fileTransfer, "upload").mockImplementationOnce(async (_place, _url, _headers, watch) => {
    // Progress comes at 45, 90 and 135 seconds. The whole takes longer than the minute allowed,
    // but no single pause does, and each report starts the timer anew.
    for (const sent of [1, 2, 3]) {
      vi.advanceTimersByTime(45_000);
      watch.onProgress(sent, 3);
    }
    // Throws if the standstill timer has run out at any point before.
    watch.signal.throwIfAborted();
    return { status: 200, body: JSON.stringify(blob) };
  });
  expect(await uploadFile(photo)).toEqual(blob);
  vi.useRealTimers();
});

test("an id can only name a blob", () => {
  expect(mediaUrl("b1")).toBe(`${apiUrl()}/v1/media/b1`);
  expect(mediaUrl("b1", { thumb: true })).toBe(`${apiUrl()}/v1/media/b1/thumb`);
  // Put in as it stands, this id would lead out of the media path to another address of the
  // service.
  expect(mediaUrl("../me?x=")).not.toContain("me?");
  expect(mediaHeaders()).toEqual({ authorization: "Bearer token" });
});
