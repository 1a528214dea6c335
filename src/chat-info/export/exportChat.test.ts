/*
 * Runs whole exports against a database in memory and a local blob server, then reads the written
 * files back. Each test starts with a fresh group chat and its own abort controller, and the share
 * folder is emptied afterwards, because several tests compare everything that is in it. `start`
 * supplies an engine that is synced and has no older history, unless a test replaces parts of it.
 * The cases cover contents, size limits, fetching of history, cancelling and the clearing of
 * earlier exports.
 */
import { unzipSync } from "fflate";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { ANA, addChat, addMember, addMessage, ME } from "../../db/testing/rows";
import { setApiToken } from "../../foundation/api";
import { setApiUrl } from "../../foundation/serverAddress";
import { SHARE_DIR } from "../../media-pipeline/mediaCache";
import { startBlobServer } from "../../media-pipeline/testing/blobServer";
import { readFile, writeFile } from "../../media-pipeline/testing/files";
import { fileStore } from "../../platform/fileStore";
import { type ExportProgress, exportChat } from "./exportChat";

const MB = 1024 * 1024;

let server: Awaited<ReturnType<typeof startBlobServer>>;
let db: AppDatabase;
let run: AbortController;

beforeAll(async () => {
  server = await startBlobServer();
  await setApiUrl(server.url);
  setApiToken("token");
});
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
  addChat(db, "chat", { kind: "group", name: "Küste 🌊", historyComplete: true });
  addMember(db, "chat", ME);
  addMember(db, "chat", ANA);
  run = new AbortController();
});
afterEach(() => fileStore.delete(SHARE_DIR));
afterAll(() => server.close());

interface Run {
  withMedia?: boolean;
  onProgress?: (progress: ExportProgress) => void;
  engine?: Partial<Parameters<typeof exportChat>[1]>;
}

function start({ withMedia = true, onProgress = () => {}, engine }: Run = {}) {
  // Copies the members of `engine`, so a later change of `state` on the caller's object isn't seen
  // by the export.
  const running = { state: "synced", loadOlderHistory: async () => false, ...engine } as const;
  const { signal } = run;
  return exportChat(db, running, { conversationId: "chat", meId: ME, withMedia, onProgress, signal });
}

function addFile(
  id: string,
  seq: number,
  file: { blobId?: string; name?: string; size?: number },
  bytes?: Uint8Array,
) {
  const blobId = file.blobId ?? id;
  // Without bytes the server has no such blob, so the download fails and the file counts as
  // missing.
  if (bytes) server.blobs.set(blobId, Buffer.from(bytes));
  // `file` is spread after the real length, so a test can give a size that isn't true; `blobId`
  // comes last and can't be lost.
  const attachments = [{ mime: "application/pdf", size: bytes?.length, ...file, blobId }];
  addMessage(db, id, seq, { kind: "file", content: { type: "file", attachments } });
}

const decode = (bytes: Uint8Array) => new TextDecoder("utf-8", { fatal: true }).decode(bytes);
/**
 * Cuts off the two lines of the heading, the empty line after them and the empty end behind the
 * last line break, then the stamp of each line. This fits only a heading without the "newest" line
 * and messages of one line.
 */
const bodies = (text: string) =>
  text
    .split("\n")
    .slice(3, -1)
    .map((line) => line.replace(/^.*? - /, ""));

test("an archive holds the files under harmless names, and the text says which are missing", async () => {
  // Three megabytes are read in twelve pieces of 256 KiB, so an error where two pieces meet would
  // show in the comparison.
  const bytes = Uint8Array.from({ length: 3 * MB }, (_, index) => index * index);
  addMessage(db, "Grüße 👋", 1);
  addFile("tides", 2, { name: "../Gezeiten für März.pdf" }, bytes);
  addFile("lost", 3, { name: "lost.pdf" });
  addFile("other", 4, { name: "empty.txt" }, new Uint8Array());
  // Without a number from the service it isn't taken, hence "history 4" below for five messages.
  addMessage(db, "pending", null);

  const steps: unknown[] = [];
  const archive = await start({ onProgress: (step) => steps.push(Object.values(step).join(" ")) });
  expect(archive).toMatchObject({ title: "Küste 🌊", mimeType: "application/zip" });
  expect(archive?.place).toMatch(/\/Tolvex chat - Küste 🌊\.zip$/);
  // Progress is told before each message with files, the lost one included, so it ends at 2 of 3.
  expect(steps).toEqual(["history 4", "media 0 3", "media 1 3", "media 2 3"]);

  const { "chat.txt": text, ...files } = unzipSync(await readFile(archive?.place ?? ""));
  // The lost file uses up no number: the count goes up only once a file has been read to its end.
  expect(Object.keys(files)).toEqual(["DOC-0001-.._Gezeiten für März.pdf", "DOC-0002-empty.txt"]);
  expect(Buffer.compare(Object.values(files)[0], bytes)).toBe(0);
  expect(bodies(decode(text))).toEqual([
    "Someone: Grüße 👋",
    "Someone: 📎 ../Gezeiten für März.pdf <DOC-0001-.._Gezeiten für März.pdf>",
    "Someone: 📎 lost.pdf <not included>",
    "Someone: 📎 empty.txt <DOC-0002-empty.txt>",
  ]);
  // The place for downloads lies in the same folder, so a download left there would be a second
  // entry.
  expect(fileStore.list(SHARE_DIR)).toHaveLength(1);
});

// The film is refused for the 151 MB it claims, though it has ten bytes. The liar claims one byte,
// passes that check and is refused by its real size once it is there. Neither uses up the budget
// or a number, so the small file still fits and is the first.
test("what would make the archive too large is left out, whatever it says of itself", async () => {
  addFile("film", 1, { size: 151 * MB }, new Uint8Array(10));
  addFile("liar", 2, { size: 1 }, new Uint8Array(151 * MB));
  addFile("small", 3, {}, new Uint8Array(10));
  const archive = await start();
  expect(Object.keys(unzipSync(await readFile(archive?.place ?? "")))).toEqual(["DOC-0001.pdf", "chat.txt"]);
});

// Each page adds 4000 messages, counting down from 19999. After three pages 12000 are stored,
// which is enough, so `seq` stops at 20000 - 12000 = 8000. The newest ten thousand of them are
// m10000 to m19999.
test("the text holds the newest ten thousand messages, and no more history is fetched than that", async () => {
  let seq = 20_000;
  const loadOlderHistory = async () => {
    db.transaction(() => {
      for (let count = 0; count < 4000; count++) addMessage(db, `m${--seq}`, seq);
    });
    return true;
  };
  const text = await start({ withMedia: false, engine: { loadOlderHistory } });
  const lines = decode(await readFile(text?.place ?? "")).split("\n");
  expect(lines[2]).toBe("Only the newest 10000 messages are in it.");
  // The heading has three lines here and an empty one, so index 4 is the first message; the last
  // element is the empty string after the final line break.
  expect([lines[4], lines.at(-2)].map((line) => line?.split(": ")[1])).toEqual(["m10000", "m19999"]);
  expect(seq).toBe(8000);
});

test("what is still on its way to the phone is waited for", async () => {
  const engine = { state: "syncing" as "syncing" | "synced", loadOlderHistory: async () => false };
  // Called directly and not through `start`, whose copy of the engine would stay "syncing" and
  // keep the export waiting for good.
  const text = exportChat(db, engine, {
    ...{ conversationId: "chat", meId: ME, withMedia: false, signal: run.signal },
    onProgress() {
      // The first report comes while the engine still syncs: it adds the message once and then
      // ends the wait.
      if (engine.state === "syncing") addMessage(db, "Just in", 1);
      engine.state = "synced";
    },
  });
  expect(decode(await readFile((await text)?.place ?? ""))).toContain("Just in");
});

// The three moments are before any file is written, before the first entry, and when one file is
// already in the archive.
test.each([
  ["history", { stage: "history" }],
  ["the first file", { stage: "media", done: 0 }],
  ["the last file", { stage: "media", done: 1 }],
])("cancelled at %s, it leaves nothing behind", async (_name, moment) => {
  addFile("a", 1, {}, new Uint8Array(3 * MB));
  addFile("b", 2, {}, new Uint8Array(3 * MB));
  const onProgress = (progress: ExportProgress) => {
    // Aborts when every member named in `moment` has its value, so `done: 1` means the second of
    // the two messages.
    if (Object.entries(moment).every(([key, value]) => progress[key as "stage"] === value)) run.abort();
  };
  await expect(start({ onProgress })).rejects.toMatchObject({ name: "AbortError" });
  expect(fileStore.list(SHARE_DIR)).toEqual([]);
});

test("the next export takes the place of the last one, but not of one that is still written", async () => {
  addFile("a", 1, {}, new Uint8Array(3 * MB));
  // Both run at the same time, and each must spare the other's folder while it is being filled.
  // The files are stored without compression, so each archive is larger than the 3 MB in it.
  const [first, second] = await Promise.all([start(), start()]);
  for (const file of [first, second]) expect(fileStore.size(file?.place ?? "")).toBeGreaterThan(3 * MB);
  await writeFile(`${SHARE_DIR}/photo.jpg`, "shared from the viewer");
  const third = await start({ withMedia: false });
  const left = fileStore.list(SHARE_DIR).map(({ name }) => `${SHARE_DIR}/${name}`);
  // The third export clears both archives but not the photo, whose name lacks the prefix. Sorted,
  // because the order of the listing doesn't matter.
  expect(left.sort()).toEqual([third?.place, `${SHARE_DIR}/photo.jpg`].sort());
});
