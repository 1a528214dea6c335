/*
 * Follows a file from each of its sources, a plain download, a sealed blob or the sender's staged
 * file, to the copy under its own name. Uploads and downloads go through a local blob server,
 * whose list of downloads shows when it was asked. That list is emptied before each test, while
 * copies made by earlier tests are not removed here.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { setApiToken } from "../foundation/api";
import { setApiUrl } from "../foundation/serverAddress";
import { uuidv7 } from "../model/ids";
import { fileStore } from "../platform/fileStore";
import { FILES_DIR, forgetMedia } from "./mediaCache";
import { readableCopy } from "./readableCopy";
import { sealFile } from "./sealedMedia";
import { startBlobServer } from "./testing/blobServer";
import { readFile, writeFile } from "./testing/files";
import { uploadFile } from "./transfer";

let server: Awaited<ReturnType<typeof startBlobServer>>;

beforeAll(async () => {
  server = await startBlobServer();
  await setApiUrl(server.url);
  setApiToken("token");
});
beforeEach(() => {
  server.downloads.length = 0;
});
afterAll(() => server.close());

/**
 * The name holds a path and a character that file names can't always have; the slash and the
 * question mark must not reach the folder. Each content used below is four bytes long, as `size`
 * says.
 */
const letter = { name: "../Dear Ben?.txt", mime: "text/plain", size: 4 };
const textOf = async (address: string) => Buffer.from(await readFile(address)).toString();

test("a file gets its own name, once, and stays in its folder", async () => {
  const { id } = await uploadFile({
    uri: await writeFile("cache/a", "open"),
    mime: "",
    purpose: "attachment",
  });
  const file = { ...letter, blobId: id };
  // The second call comes while the first is under way and gets the same promise. The later one
  // finds the finished copy on disk, so one download serves all three.
  const copies = await Promise.all([readableCopy(file), readableCopy(file)]);
  expect(fileStore.ownPlace(copies[0])).toBe(`${FILES_DIR}/${id}/_Dear Ben_.txt`);
  expect([copies[1], await readableCopy(file)]).toEqual([copies[0], copies[0]]);
  expect([await textOf(copies[0]), server.downloads]).toEqual(["open", [id]]);
});

test("of a sealed file other apps read what it says", async () => {
  // The server holds only sealed bytes, so the copy has to come from the opened file and not
  // straight from the download.
  const { uri, key, nonce } = await sealFile(await writeFile("documents/outbox/b", "shut"), "b");
  const { id } = await uploadFile({ uri, mime: "", purpose: "attachment" });
  expect(await textOf(await readableCopy({ ...letter, blobId: id, key, nonce }))).toBe("shut");
});

test("the sender's own file is at hand before it is uploaded", async () => {
  await writeFile("documents/outbox/c.txt", "mine");
  // Nothing was ever uploaded under this id: asking the server would fail, so the text can only
  // come from the staged file.
  const copy = await readableCopy({ ...letter, blobId: uuidv7(), localUri: "outbox/c.txt" });
  expect([await textOf(copy), server.downloads]).toEqual(["mine", []]);
});

test("nothing is left of a file that can't be had, or is forgotten meanwhile", async () => {
  const missing = { ...letter, blobId: "missing" };
  await expect(readableCopy(missing)).rejects.toThrow("This file is gone");
  // A refusal may pass, so it is reported as a network error and not as a file that is gone.
  server.refuse(503);
  await expect(readableCopy(missing)).rejects.toMatchObject({ code: "network" });
  server.refuse(null);
  const { id } = await uploadFile({
    uri: await writeFile("cache/d", "gone"),
    mime: "",
    purpose: "attachment",
  });
  const copying = readableCopy({ ...letter, blobId: id });
  // Runs before the copying is awaited, so the file is forgotten after its start was noted. The
  // finished download must then be thrown away, not moved to its final name.
  forgetMedia([{ blobId: id, mime: letter.mime }]);
  await expect(copying).rejects.toThrow("This file is gone");
  // Looks only for this test's names, since copies from the tests above may still lie in the
  // folder.
  expect(
    fileStore.list(FILES_DIR).filter(({ name }) => /missing|part/.test(name) || name.includes(id)),
  ).toEqual([]);
});
