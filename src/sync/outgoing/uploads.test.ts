/*
 * Runs the sync engine against a fake phone and service to check what becomes of messages with
 * files: sent, retried, failed, deleted or overtaken. TestFiles stands for the phone's storage and
 * the upload service at once, and its services are spread into testEngine, where a test may
 * override single ones. Tests steer through two hooks, beforeStep for work on files and
 * transport.answer for requests, and both can throw, delete the message or stop writes at an exact
 * moment. Time passes only through the test clock, while settled() lets work run that needs no
 * timer. Results are read from the database, the recorded requests and the files left.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { eq, sql } from "drizzle-orm";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { attachmentsOf, type MediaRef, previewOf } from "../../db/contentMedia";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { messages } from "../../db/schema/chats";
import { outbox, pendingUploads, type UploadSpec } from "../../db/schema/queues";
import { ApiError } from "../../foundation/api";
import { TransportError } from "../../foundation/transportError";
import type { OpaqueContent } from "../../model/content";
import { uuidv7 } from "../../model/ids";
import type { SyncEngine } from "../engine";
import { settled, TestClock } from "../testing/TestClock";
import { CHAT, ME, type TestEngineOptions, TestTransport, testEngine } from "../testing/testEngine";
import { enqueueSend } from "./enqueueSend";

let folder: string;

// A folder for each test keeps the database copies apart, since they are named by a plain count
// from 0 that would clash in a shared one.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "uploads-"));
});
// The folder may still hold database copies, and without recursive a directory can't be removed
// this way.
afterEach(() => rmSync(folder, { recursive: true }));

/** The files on one phone, and what the service has of them. `beforeStep` runs before anything happens to them. */
class TestFiles {
  /**
   * Grows only when an upload succeeds, in the order of success, so a failed try leaves no trace
   * here.
   */
  readonly uploaded: UploadSpec[] = [];
  /**
   * Called with the step and the file's address, such as "upload photo". Throwing here makes the
   * step fail before the set of files changes.
   */
  beforeStep: (step: string) => void = () => {};
  isSealed = false;

  /**
   * Handing in a set lets a second phone start with the files the first one had at some moment.
   */
  constructor(readonly present = new Set<string>()) {}

  /**
   * Arrow functions, so they still find this instance after being spread into the engine's options
   * or taken out one by one, as some tests do with uploadFile.
   */
  readonly services: TestEngineOptions = {
    fileExists: (uri) => this.present.has(uri),
    releaseFile: (uri) => {
      this.beforeStep(`release ${uri}`);
      this.present.delete(uri);
    },
    // The original stays beside the smaller copy, so "video" leaves two files, "video" and
    // "video-small", until somebody releases them.
    compressFile: async (uri) => {
      this.beforeStep(`compress ${uri}`);
      return this.add(`${uri}-small`);
    },
    // Read at each call, so a test can set isSealed after the instance was made.
    sealsMedia: async () => this.isSealed,
    sealFile: async (uri, name) => {
      this.beforeStep(`seal ${uri}`);
      // The key names the file it was made from, which lets a test tell the picture's key from its
      // thumbnail's. The size of 1000 differs from the 900 an upload answers, so it shows which of
      // the two a message took over.
      return { uri: this.add(`${name}.sealed`), key: `key of ${uri}`, nonce: "nonce", size: 1000 };
    },
    // The one step that makes a file without calling beforeStep: no test can fail or interrupt it
    // through that hook.
    makeThumb: async (uri) => ({ uri: this.add(`${uri}-thumb`), width: 512, height: 300 }),
    // The file leaves the set as it does on release, so an empty set at the end means that each
    // file was either kept for reading or released.
    keepOpened: (_, __, uri) => {
      this.beforeStep(`keep ${uri}`);
      this.present.delete(uri);
    },
    uploadFile: async (spec) => {
      this.beforeStep(`upload ${spec.uri}`);
      // A file released too early makes its upload fail here instead of passing unnoticed.
      if (!this.present.has(spec.uri)) throw new Error(`Lost ${spec.uri}`);
      this.uploaded.push(spec);
      const { mime, purpose } = spec;
      const size = { size: 900, width: null, height: null, durationMs: null, thumbBlobId: null };
      // Each upload gets a new id, even of the same file, as a service would give it.
      return { id: uuidv7(), mime, purpose, ...size, createdAt: "2026-01-01T00:00:00.000Z" };
    },
  };

  add(uri: string) {
    this.present.add(uri);
    return uri;
  }
}

/**
 * Sends everything as an "image" message, whatever the mime type. The placeholder's id appears
 * both as blobId in the content and in the attachment, and that is how an uploaded file finds its
 * place in the content.
 */
function sendFiles(engine: SyncEngine, files: TestFiles, specs: (Partial<UploadSpec> & { uri: string })[]) {
  const attachments = specs.map((spec) => {
    // The spec comes last, so what a test gives, such as a video's mime type, wins over these
    // defaults.
    const upload = { mime: "image/jpeg", purpose: "attachment" as const, ...spec };
    files.add(spec.uri);
    return { placeholderId: uuidv7(), upload };
  });
  const content = {
    type: "image",
    attachments: attachments.map(({ placeholderId, upload }) => ({
      blobId: placeholderId,
      mime: upload.mime,
      size: 0,
      localUri: upload.uri,
    })),
  };
  return engine.sendMessage({ conversationId: CHAT, kind: "image", content, attachments });
}

function messageIn(db: AppDatabase, id: string) {
  return db.select().from(messages).where(eq(messages.id, id)).get()!;
}

// Copies the database and the list of files before each step, then starts a new engine from every
// copy, as if the app had been killed there.
test("a message with files is sent once, whenever the app was killed on the way", async () => {
  const files = new TestFiles();
  files.isSealed = true;
  const transport = new TestTransport("open");
  const { engine, db } = testEngine({ transport, ...files.services });
  const moments: { step: string; name: string; present: Set<string> }[] = [];
  const remember = (step: string) => {
    // Named by the count before the push, so no two copies share a name: vacuum into refuses a
    // file that already has content.
    const name = join(folder, `${moments.length}.db`);
    db.run(sql.raw(`vacuum into '${name}'`));
    // The set is copied because the running engine goes on changing the original.
    moments.push({ step, name, present: new Set(files.present) });
  };
  files.beforeStep = remember;
  transport.answer = ({ type }) => {
    // Taken before the answer goes out. In this copy the service has the message and the phone
    // doesn't know it yet.
    remember(type);
    return { seq: 1 };
  };
  const messageId = sendFiles(engine, files, [
    { uri: "video", mime: "video/mp4", compress: true },
    { uri: "photo" },
  ]);
  await settled();
  expect(messageIn(db, messageId).status).toBe("sent");
  // Makes sure the copies reach as far as the sending itself; otherwise the loop below could pass
  // without having tried that moment.
  expect(moments.map(({ step }) => step)).toContain("message.send");

  for (const { step, name, present } of moments) {
    // Together with the copied database this is the whole phone at that moment. The transport is
    // new too, so it counts only what is sent after the restart.
    const later = new TestFiles(present);
    later.isSealed = true;
    const again = new TestTransport("open");
    const { db, close } = openDatabase(name);
    const restarted = testEngine({ db, transport: again, ...later.services }).engine;
    restarted.start();
    again.receive({ type: "sync.done" });
    await settled();
    const { status, content } = messageIn(db, messageId);
    // The step is compared with itself only so that a failure names the moment it belongs to.
    expect({ step, status }).toEqual({ step, status: "sent" });
    // Looks for attachments still unfinished: without a key they were not sealed, and with a
    // localUri they still point to a file on this phone.
    expect(attachmentsOf(content).filter(({ key, localUri }) => !key || localUri)).toEqual([]);
    // At most one, not exactly one: a copy in which the message had already gone needs no request.
    expect(again.requests.filter(({ type }) => type === "message.send").length).toBeLessThanOrEqual(1);
    restarted.stop();
    close();
  }
});

test("a voice message and a short document don't wait behind a video, and are tried again meanwhile", async () => {
  const files = new TestFiles();
  const { uploadFile } = files.services;
  let failures = 1;
  const { engine, db, clock } = testEngine({
    transport: new TestTransport("open"),
    ...files.services,
    uploadFile: async (spec, onProgress) => {
      // Never settles, so the video blocks its place for the whole test. It returns before the
      // counter below, so the one failure falls to one of the other two files.
      if (spec.mime === "video/mp4") return new Promise(() => {});
      if (failures-- > 0) throw new ApiError(0, "network", "Could not reach the server");
      return uploadFile!(spec, onProgress);
    },
  });
  const video = sendFiles(engine, files, [{ uri: "video", mime: "video/mp4" }]);
  const others = ["audio/mp4", "application/pdf"].map((mime) =>
    sendFiles(engine, files, [{ uri: mime, mime }]),
  );
  // Enough for the failed file's second try, as the first wait is 2000 ms.
  await clock.advance(5000);
  const statusOf = (id: string) => messageIn(db, id).status;
  expect([video, ...others].map(statusOf)).toEqual(["pending", "sent", "sent"]);
});

test("what a full disk stopped goes on by itself once there is room", async () => {
  const files = new TestFiles();
  const transport = new TestTransport("open");
  const { engine, db, clock } = testEngine({ transport, ...files.services });
  // SQLite then reads but refuses every change, which is how a full disk looks to the engine.
  const allowWrites = (allows: boolean) => db.run(sql.raw(`pragma query_only = ${!allows}`));
  files.beforeStep = () => allowWrites(false);
  transport.answer = () => {
    // Writes stop after the service took the text and before the phone can note it, so the message
    // stays pending although it has arrived.
    allowWrites(false);
    return { seq: 1 };
  };
  const content = { type: "text", text: "Hi" };
  const text = engine.sendMessage({ conversationId: CHAT, kind: "text", content });
  const photo = sendFiles(engine, files, [{ uri: "photo" }]);
  const statuses = () => [text, photo].map((id) => messageIn(db, id).status);
  await settled();
  expect(statuses()).toEqual(["pending", "pending"]);
  await clock.advance(600_000);
  // Ten minutes of tries have not uploaded the photo a second time, although its result could not
  // be written down.
  expect(files.uploaded).toHaveLength(1);

  files.beforeStep = () => {};
  transport.answer = () => ({ seq: 1 });
  allowWrites(true);
  await clock.advance(30_000);
  expect(statuses()).toEqual(["sent", "pending"]);
  await clock.advance(30_000);
  expect(statuses()).toEqual(["sent", "sent"]);
});

test("a sealed picture is sent with a sealed thumbnail and stays readable here", async () => {
  const files = new TestFiles();
  files.isSealed = true;
  const { engine, db, queued } = testEngine(files.services);
  const messageId = sendFiles(engine, files, [{ uri: "photo" }]);
  await settled();
  // The message keeps the picture's own mime type and takes the sealed size. Only the uploads
  // below carry the neutral type.
  const [photo] = attachmentsOf(messageIn(db, messageId).content);
  expect(photo).toMatchObject({
    mime: "image/jpeg",
    size: 1000,
    key: "key of photo",
    thumbKey: "key of photo-thumb",
  });
  // The thumbnail goes first, because the attachment has to name it.
  expect(files.uploaded.map(({ mime, purpose }) => `${purpose} ${mime}`)).toEqual([
    "thumb application/octet-stream",
    "attachment application/octet-stream",
  ]);
  // Original, thumbnail and both sealed copies are gone from the set, whether kept or released.
  expect(files.present.size).toBe(0);
  expect(queued()[0].payload).toMatchObject({ attachmentIds: [photo.blobId, photo.thumbBlobId] });
});

test.each([
  ["a photo", {}, ["thumb", "attachment"]],
  ["a GIF, which would stand still in a small picture", { animated: true }, ["attachment"]],
])("what a restored service has lost goes again as it was: %s", async (_what, kind, parts) => {
  const files = new TestFiles();
  files.isSealed = true;
  const transport = new TestTransport("open");
  // Puts the opened files back on the phone under their blob ids, where the second upload finds
  // them.
  const stageOpened: TestEngineOptions["stageOpened"] = (blobs) =>
    blobs.map(({ blobId }) => files.add(blobId));
  const { engine, db } = testEngine({ transport, ...files.services, stageOpened });
  transport.answer = () => {
    // The first request is already counted when it is answered: at 1 it is refused, from 2 on it
    // is taken.
    if (transport.requests.length > 1) return { seq: 1 };
    db.update(messages).set({ encrypted: true }).run(); // as it left
    throw new TransportError("bad_request", "No such file");
  };
  const messageId = sendFiles(engine, files, [{ uri: "picture", ...kind }]);
  await settled();
  expect(messageIn(db, messageId).status).toBe("sent");
  // The whole sequence twice, so for a photo thumb, attachment, thumb, attachment. The thumbnail
  // is not left out the second time, and the GIF gets none in either round.
  expect(files.uploaded.map(({ purpose }) => purpose)).toEqual([...parts, ...parts]);
});

test.each([
  ["fails", ["photo"]],
  ["is called off", []],
])("when the upload of a sealed picture %s, its thumbnail goes", async (ending, kept) => {
  const files = new TestFiles();
  files.isSealed = true;
  const { engine, db } = testEngine(files.services);
  files.beforeStep = (step) => {
    // Other steps pass, above all the releases: they run through the same hook, and a throw there
    // would stop the clean-up this test looks at.
    if (!step.startsWith("upload")) return;
    if (ending === "fails") throw new ApiError(0, "network", "Could not reach the server");
    engine.deleteMessage(db.select().from(messages).get()!.id);
  };
  sendFiles(engine, files, [{ uri: "photo" }]);
  await settled();
  // After a failure only the original stays, as the next try needs it and makes a new thumbnail.
  // Called off, nothing is left.
  expect([...files.present]).toEqual(kept);
});

describe("a link with a picture", () => {
  const words = (text: string) => ({
    conversationId: CHAT,
    kind: "text" as const,
    content: { type: "text", text },
  });

  // The picture sits inside the preview, not in a list of attachments. The text can go without it,
  // so the send is queued together with the upload and waits for it only a while.
  function sendLink(engine: SyncEngine, files: TestFiles) {
    const link = words("https://example.org");
    const placeholderId = uuidv7();
    const upload = { uri: files.add("picture"), mime: "image/jpeg", purpose: "attachment" as const };
    const image = { blobId: placeholderId, mime: "image/jpeg", size: 0, localUri: "picture" };
    return engine.sendMessage({
      ...link,
      content: { ...link.content, preview: { url: "https://example.org", title: "Example", image } },
      attachments: [{ placeholderId, upload }],
    });
  }

  // The fate is a time in milliseconds or the error to throw. Then come the moment both messages
  // leave and whether the picture is with them.
  test.each([
    ["is uploaded in time", 800, 800, true],
    ["is refused", new ApiError(413, "payload_too_large", "Too big"), 0, false],
    ["takes too long", Number.POSITIVE_INFINITY, 5000, false],
  ])(
    "goes before what was written after it when the picture %s",
    async (_, fate, leavesAfter, hasPicture) => {
      const files = new TestFiles();
      const transport = new TestTransport("open");
      const clock = new TestClock();
      const uploadFile: typeof files.services.uploadFile = async (spec, onProgress) => {
        if (typeof fate !== "number") throw fate;
        // An infinite fate sets no timer, so the promise stays open and only the limit of 5000 ms
        // lets the link go.
        await new Promise<void>((resolve) => void (fate < 1e6 && clock.setTimeout(resolve, fate)));
        return files.services.uploadFile!(spec, onProgress);
      };
      const { engine, db } = testEngine({ transport, clock, ...files.services, uploadFile });
      const id = sendLink(engine, files);
      engine.sendMessage(words("Have a look"));
      // Stops one millisecond short: for 800 nothing has left at 799, and the next millisecond
      // brings both. The refused picture holds nothing up, so its messages may already be gone and
      // the check is skipped.
      await clock.advance(Math.max(0, leavesAfter - 1));
      if (leavesAfter > 0) expect(transport.requests).toEqual([]);
      await clock.advance(1);

      const sent = transport.requests.map((frame) => "content" in frame && frame.content);
      expect(sent).toMatchObject([{ text: "https://example.org" }, { text: "Have a look" }]);
      // What this phone shows is what the others got, also when the picture was dropped.
      expect(sent[0]).toEqual(messageIn(db, id).content);
      expect(previewOf(sent[0])).toMatchObject({ title: "Example" });
      expect(previewOf(sent[0])?.image !== undefined).toBe(hasPicture);
      expect([...files.present]).toEqual([]);
    },
  );

  test("is not sent again for its picture when a push has sent it while the app was closed", async () => {
    const files = new TestFiles();
    const { engine, db } = testEngine(files.services);
    const id = sendLink(engine, files);
    // Nothing is awaited since the link was written, so the first engine can't send it in between.
    // The row of the pending upload stays behind, and the later engine has to clear it away.
    db.delete(outbox).run();
    db.update(messages).set({ status: "sent" }).run();
    const transport = new TestTransport("open");
    const { engine: later } = testEngine({ ...files.services, db, transport });
    later.start();
    await settled();
    expect([transport.requests, files.uploaded, [...files.present]]).toEqual([[], [], []]);
    expect(previewOf(messageIn(db, id).content)?.image).toBeUndefined();
  });

  test("keeps its picture while the phone is put away without a network", async () => {
    const files = new TestFiles();
    const [clock, transport] = [new TestClock(), new TestTransport("closed")];
    let isReachable = false;
    const sent: OpaqueContent[] = [];
    // Throws before the work is done, so a failed try adds nothing to what was sent or uploaded.
    const overNetwork = <Answer>(work: () => Answer) => {
      if (!isReachable) throw new ApiError(0, "network", "Could not reach the server");
      return work();
    };
    const { engine } = testEngine({
      ...{ transport, clock, ...files.services, appActive: () => isReachable },
      uploadFile: async (...upload) => overNetwork(() => files.services.uploadFile!(...upload)),
      restSend: async ({ content }) => {
        overNetwork(() => sent.push(content));
        return { seq: 1, createdAt: "" };
      },
    });
    engine.start();
    sendLink(engine, files);
    // Far beyond the 5000 ms after which a link otherwise goes without its picture.
    await clock.advance(60_000);
    isReachable = true;
    transport.become("open");
    transport.receive({ type: "sync.done" });
    await clock.advance(100);
    expect(sent.map((content) => previewOf(content)?.image)).toEqual([expect.anything()]);
  });
});

test("a file that could not be uploaded goes as soon as the connection is back", async () => {
  const files = new TestFiles();
  const transport = new TestTransport("open");
  const { engine, clock, db } = testEngine({ transport, ...files.services });
  files.beforeStep = () => {
    throw new ApiError(0, "network", "Could not reach the server");
  };
  engine.start();
  const id = sendFiles(engine, files, [{ uri: "photo" }]);
  // With waits of 2, 4, 8, 16, 32 and then 60 seconds, tries fall at 62 and 122 seconds. At 100
  // none is due, and the clock stands still afterwards, so only the returning connection can start
  // the upload.
  await clock.advance(100_000);
  files.beforeStep = () => {};
  transport.receive({ type: "sync.done" });
  await settled();
  expect(messageIn(db, id).status).toBe("sent");
});

test.each([
  ["go again when the service has lost them", { encrypted: true }, "another", ["photo"]],
  ["stay here when the service itself may have written it", { encrypted: false }, "another", []],
  ["stay here when their id is that of somebody else's", { encrypted: true }, "photo", []],
])("the opened files of a refused message %s", async (_, how, bensId, uploaded) => {
  const files = new TestFiles();
  const transport = new TestTransport("open");
  // Refuses each time, so an expected single "photo" also shows that the files are not uploaded
  // over and over.
  transport.answer = () => {
    throw new TransportError("bad_request", "There is no such file");
  };
  const stageOpened = (blobs: MediaRef[]) => blobs.map(({ blobId }) => files.add(blobId));
  const { engine, db } = testEngine({ transport, ...files.services, stageOpened });
  const withPhoto = (blobId: string) => ({
    ...{ id: uuidv7(), conversationId: CHAT, kind: "image" as const, replyToId: null, clientTs: 1 },
    content: { type: "image", attachments: [{ blobId, mime: "image/jpeg", size: 1 }] },
  });
  const lost = withPhoto("photo");
  const sent = { ...lost, ...how, senderId: ME, serverTs: 1, status: "pending" as const };
  // Written directly instead of through sendMessage: the file has its blob id already, and no
  // upload must be pending. Nothing has woken the outbox yet, hence retryNow below.
  db.transaction((tx) => {
    tx.insert(messages)
      .values([sent, { ...withPhoto(bensId), senderId: "ben" }])
      .run();
    enqueueSend(tx, lost);
  });
  engine.retryNow();
  await settled();
  expect(files.uploaded.map(({ uri }) => uri)).toEqual(uploaded);
});

test("a view-once photo never leaves unsealed", async () => {
  // isSealed stays false here, and that is the point: the message fails before a single upload.
  const files = new TestFiles();
  const { engine, db } = testEngine(files.services);
  const placeholderId = uuidv7();
  const messageId = engine.sendMessage({
    conversationId: CHAT,
    kind: "viewonce",
    content: {
      type: "viewonce",
      media: "image",
      attachments: [{ blobId: placeholderId, mime: "image/jpeg" }],
    },
    attachments: [
      { placeholderId, upload: { uri: files.add("photo"), mime: "image/jpeg", purpose: "attachment" } },
    ],
  });
  await settled();
  expect([messageIn(db, messageId).status, files.uploaded]).toEqual(["failed", []]);
});

test("an unreachable service is tried again and again; a refused file waits for the person", async () => {
  const files = new TestFiles();
  const clock = new TestClock();
  const { engine, db, queued } = testEngine({ clock, ...files.services });
  const tries: number[] = [];
  let failure = new ApiError(0, "network", "Could not reach the server");
  files.beforeStep = (step) => {
    if (step !== "upload photo") return;
    tries.push(clock.now());
    throw failure;
  };
  const messageId = sendFiles(engine, files, [{ uri: "photo" }, { uri: "other" }]);
  await clock.advance(200_000);
  // The index runs one behind because of the slice, so tries[index] is the try before.
  const waits = tries.slice(1).map((time, index) => time - tries[index]);
  expect(waits).toEqual([2000, 4000, 8000, 16_000, 32_000, 60_000, 60_000]);
  expect(messageIn(db, messageId).status).toBe("pending");

  failure = new ApiError(413, "payload_too_large", "Too big");
  await clock.advance(600_000);
  // Eight tries fell into the first 200 seconds, the last at 182. The ninth, at 242, meets the
  // refusal, and none follows in the remaining minutes.
  expect(tries).toHaveLength(9);
  expect([messageIn(db, messageId).status, queued()]).toEqual(["failed", []]);

  files.beforeStep = () => {};
  // Sets the uploads' count and waiting time back to 0, so they start without the clock moving. No
  // connection is open, so the message ends up queued, not sent.
  engine.retryMessage(messageId);
  await settled();
  expect(messageIn(db, messageId).status).toBe("pending");
  expect(queued().map(({ op }) => op)).toEqual(["message.send"]);
});

test.each(["compress video", "upload video-small"])(
  "deleted during '%s', nothing is sent or kept",
  async (moment) => {
    const files = new TestFiles();
    const { engine, db, queued } = testEngine(files.services);
    files.beforeStep = (step) => {
      if (step === moment) engine.deleteMessage(db.select().from(messages).get()!.id);
    };
    const messageId = sendFiles(engine, files, [{ uri: "video", mime: "video/mp4", compress: true }]);
    await settled();
    // The send is gone from the queue, and the deletion carries nothing but the id.
    expect(queued().map(({ op, payload }) => [op, payload])).toEqual([["message.delete", { messageId }]]);
    expect(db.select().from(pendingUploads).all()).toEqual([]);
    expect([...files.present]).toEqual([]);
  },
);

test.each([
  ["its photo is refused", new ApiError(413, "payload_too_large", "Too big")],
  ["its message is hidden", null],
])("a reply that waited for a photo goes out when %s", async (_, refusal) => {
  const files = new TestFiles();
  const transport = new TestTransport("open");
  const { engine } = testEngine({ transport, ...files.services });
  files.beforeStep = () => {
    throw refusal ?? new ApiError(0, "network", "Could not reach the server");
  };
  const photo = sendFiles(engine, files, [{ uri: "photo" }]);
  const content = { type: "text", text: "hello" };
  const reply = engine.sendMessage({ conversationId: CHAT, kind: "text", content, replyToId: photo });
  await settled();
  if (!refusal) {
    expect(transport.requests).toEqual([]);
    // Hiding releases the photo, and that passes through the same hook, which must not throw by
    // then.
    files.beforeStep = () => {};
    engine.hideMessageLocally(photo);
    await settled();
  }
  // Exactly one request, the reply: the photo itself never went out.
  expect(transport.requests).toMatchObject([{ type: "message.send", id: reply }]);
});
