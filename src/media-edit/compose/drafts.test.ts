import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setVerified } from "../../crypto/identity";
import { pinIdentity } from "../../crypto/identityPins";
import { db as phoneDb } from "../../db/connection";
import { attachmentsOf } from "../../db/contentMedia";
import { messages } from "../../db/schema/chats";
import { pendingUploads } from "../../db/schema/queues";
import { addMember } from "../../db/testing/rows";
import type { PickedMedia } from "../../media-pipeline/pickedMedia";
import { clearDeviceFiles, resolveStaged } from "../../media-pipeline/staging";
import { readFile, writeFile } from "../../media-pipeline/testing/files";
import { fileStore } from "../../platform/fileStore";
import { setEngineInUse } from "../../sync/engineInUse";
import { CHAT, ME, testEngine } from "../../sync/testing/testEngine";
import { type ComposeDraft, draftsFor, dropDraftFiles, type Render, sendDrafts, sendLabel } from "./drafts";

const BEN = "01900000-0000-7000-8000-0000000000b1";

const cached = () => fileStore.list("cache").map(({ name }) => name);

beforeEach(() => {
  fileStore.delete("cache");
  clearDeviceFiles();
});
afterEach(() => setEngineInUse(null));

/** Its file says what it is. */
async function picked(kind: "image" | "video", name: string, more: Partial<PickedMedia> = {}) {
  const uri = await writeFile(`cache/${name}`, name);
  return { kind, uri, mime: kind === "video" ? "video/mp4" : "image/jpeg", width: 40, height: 30, ...more };
}

const render: Render = vi.fn(async (place, { rotation }, longestEdge) => {
  const before = Buffer.from(await readFile(place)).toString();
  const uri = await writeFile(`cache/made-${before}`, `${before} ${rotation} ${longestEdge}`);
  return { uri, width: 30, height: 40 };
});

const TURNED = { rotation: 90, crop: null };

function turned(draft: ComposeDraft): ComposeDraft {
  return draft.kind === "image" ? { ...draft, edit: TURNED } : draft;
}

test("what was edited is sent as it looks, in HD from the larger photo, and nothing is left behind", async () => {
  const { engine, db } = testEngine();
  setEngineInUse(engine);
  const original = { uri: await writeFile("cache/large", "large"), width: 5000, height: 3000 };
  const [plain, edited, film, large] = draftsFor([
    await picked("image", "plain"),
    await picked("image", "edited"),
    await picked("video", "film", { thumbUri: await writeFile("cache/still", "still") }),
    await picked("image", "small", { original }),
  ]);
  const drafts = [plain, turned(edited), film, turned(large)];
  const onProgress = vi.fn();
  const session = { conversationId: CHAT, replyToId: null, meId: ME };
  const ids = await sendDrafts(session, drafts, { hd: true, caption: "Look", onProgress }, render);
  dropDraftFiles(drafts);

  expect(onProgress.mock.calls).toEqual([
    [1, 3],
    [2, 3],
    [3, 3],
  ]);
  const sent = db.select().from(messages).all();
  expect(sent.map(({ id }) => id)).toEqual(ids);
  const files = sent.flatMap(({ content }) => attachmentsOf(content));
  const contents = await Promise.all(files.map(({ localUri }) => readFile(resolveStaged(localUri ?? ""))));
  expect(contents.map((content) => Buffer.from(content).toString())).toEqual([
    "plain",
    "edited 90 2048",
    "large 90 4096",
    "film",
  ]);
  expect(cached()).toEqual([]);
});

test.each([
  ["a photo can't be rendered", "broken"],
  ["a file is gone", "gone"],
  ["the database is full", "full"],
  ["nobody is signed in", "no engine"],
])("when %s, nothing is sent, every file is where it was, and the next try works", async (_case, mishap) => {
  const { engine, db } = testEngine();
  const drafts = draftsFor([
    await picked("video", "film"),
    await picked("image", "plain"),
    await picked("image", "edited"),
  ]).map((draft, place) => (place === 2 ? turned(draft) : draft));
  const send = (by: Render) => {
    const session = { conversationId: CHAT, replyToId: null, meId: ME };
    return sendDrafts(session, drafts, { hd: false, caption: "", onProgress() {} }, by);
  };
  const before = cached();

  const failing: Render = async (...photo) => {
    if (mishap === "broken") throw new Error("No picture");
    const made = await render(...photo);
    if (mishap === "gone") fileStore.delete(made.uri);
    return made;
  };
  if (mishap !== "no engine") setEngineInUse(engine);
  // The second message is the one that no longer fits.
  if (mishap === "full")
    db.run(
      "create trigger full before insert on messages when new.kind = 'image' begin select raise(abort, 'full'); end",
    );
  await expect(send(failing)).rejects.toThrow();
  expect(cached()).toEqual(before);
  expect(fileStore.list("documents/outbox")).toEqual([]);
  expect(db.select().from(pendingUploads).all()).toEqual([]);

  setEngineInUse(engine);
  if (mishap === "full") db.run("drop trigger full");
  expect(await send(render)).toHaveLength(2);
  expect(fileStore.list("documents/outbox")).toHaveLength(3);
});

test("a photo too large for the phone's memory goes in its standard size", async () => {
  const { engine, db } = testEngine();
  setEngineInUse(engine);
  const original = { uri: await writeFile("cache/large", "large"), width: 12_000, height: 9000 };
  const drafts = draftsFor([await picked("image", "small", { original })]);
  const failing: Render = () => Promise.reject(new Error("Out of memory"));
  const session = { conversationId: CHAT, replyToId: null, meId: ME };
  await sendDrafts(session, drafts, { hd: true, caption: "", onProgress() {} }, failing);
  const [file] = attachmentsOf(db.select().from(messages).get()?.content);
  expect(Buffer.from(await readFile(resolveStaged(file.localUri ?? ""))).toString()).toBe("small");
});

test("what opens once is refused where nobody else could open it", async () => {
  const { engine, db } = testEngine();
  setEngineInUse(engine);
  const drafts = draftsFor([await picked("image", "secret")]).map((draft) => ({ ...draft, viewOnce: true }));
  const session = { conversationId: CHAT, replyToId: null, meId: ME };
  const sending = sendDrafts(session, drafts, { hd: false, caption: "", onProgress() {} }, render);
  await expect(sending).rejects.toThrow("Nobody else is in this chat");
  expect([db.select().from(messages).all(), cached()]).toEqual([[], ["secret"]]);
});

test("to somebody whose compared code has changed nothing goes, and the photo stays", async () => {
  const { engine } = testEngine();
  setEngineInUse(engine);
  addMember(phoneDb, CHAT, BEN);
  pinIdentity(phoneDb, BEN, "the one that was compared");
  setVerified(phoneDb, BEN, true);
  pinIdentity(phoneDb, BEN, "another");
  const drafts = draftsFor([await picked("image", "plain")]);
  const session = { conversationId: CHAT, replyToId: null, meId: ME };
  const sending = sendDrafts(session, drafts, { hd: false, caption: "", onProgress() {} }, render);
  await expect(sending).rejects.toMatchObject({ code: "code-changed" });
  expect(cached()).toEqual(["plain"]);
});

test.each([
  ["p", "Send 1 photo"],
  ["pppv", "Send 3 photos and 1 video"],
  ["P", "Send a view-once photo"],
  ["V", "Send a view-once video"],
  ["PpVp", "Send 3 photos and 1 video (2 view once)"],
])("%s: %s", (letters, label) => {
  const drafts = [...letters].map((letter) => {
    const kind = letter.toLowerCase() === "v" ? "video" : "image";
    const [draft] = draftsFor([{ kind, uri: letter, mime: "", width: 1, height: 1 }]);
    return { ...draft, viewOnce: letter !== letter.toLowerCase() };
  });
  expect(sendLabel(drafts)).toBe(label);
});
