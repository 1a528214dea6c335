/*
 * Runs OnceViewing against a service started for these tests, to check that a view-once photo
 * closes everywhere once it is seen and leaves no copy behind. Each test receives a new photo.
 * look() begins a viewing and records its phases, state() and copies() tell what the phone still
 * has, and the tablet stands for the same person's other device. A viewing goes from open, which
 * downloads, through reveal or fail to close.
 */
import { randomBytes } from "node:crypto";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Device, startService } from "../../../service/testing/people";
import type { AppDatabase } from "../../db/handle";
import { openDatabase } from "../../db/openDatabase";
import { addChat, addMessage } from "../../db/testing/rows";
import { OPENED_DIR, openings } from "../../media-pipeline/mediaCache";
import { sealFile } from "../../media-pipeline/sealedMedia";
import { writeFile } from "../../media-pipeline/testing/files";
import { uploadFile } from "../../media-pipeline/transfer";
import { applyViewOnceOpened, sweepViewOnce } from "../../media-pipeline/viewOnceOpens";
import { viewOnceView } from "../../media-pipeline/viewOnceView";
import { uuidv7 } from "../../model/ids";
import { fileStore } from "../../platform/fileStore";
import { type OncePhase, OnceViewing } from "./OnceViewing";

let service: Awaited<ReturnType<typeof startService>>;
let ana: Device;
/** Ben's two devices: the one under test, and another that asks the service by itself. */
let phone: Device;
let tablet: Device;
let chat: string;

let db: AppDatabase;
let photo: { messageId: string; blobId: string };
/**
 * The phase reported last, or null before the first. Every viewing from look() writes here, so of
 * two at once the later report counts.
 */
let phase: OncePhase | null;

beforeAll(async () => {
  service = await startService();
  [ana, phone] = await service.join("ana", "ben");
  tablet = await service.signIn("ben");
  ({ id: chat } = await ana.api.conversations.createDirect(phone.userId));
});
afterAll(() => service.close());

beforeEach(async () => {
  // Only the database and the photo are new for each test. Nothing here empties the folder that
  // copies() lists, so a test must leave none behind for the next.
  ({ db } = openDatabase(":memory:"));
  addChat(db, chat);
  phase = null;
  photo = await receivePhoto();
});

test("once seen, it is closed on the other device at once, and gone from here when it closes", async () => {
  // The first look claims the photo even before the download. Another gets null until this viewing
  // is closed.
  const viewing = look()!;
  expect(look()).toBeNull(); // a second tap on the card
  await viewing.open();
  // Loading alone uses nothing up: the tablet can still ask for the photo until reveal is called.
  expect([phase?.name, await opensOnTablet()]).toEqual(["loading", true]);

  viewing.reveal();
  expect(phase?.name).toBe("showing");
  // Polled, because reveal is not awaited and its word to the service takes a moment.
  await expect.poll(opensOnTablet).toBe(false);
  // A sweep must not take the copy from under a photo that is being looked at. It goes when the
  // viewing closes.
  sweepViewOnce(db, phone.userId);
  expect(copies()).toHaveLength(1);

  viewing.close();
  // The file is gone but openedByMe stays, which is how the next look can say who opened it.
  expect([copies(), state()]).toEqual([[], { file: null, openedByMe: true }]);
  await look()!.open();
  expect(phase).toEqual({ name: "closed", why: "You already opened this view-once photo." });
});

// Each row has a name, what happens around the opening, and the phase it must lead to. The two
// reasons for "closed" differ by what the phone knows: "You already opened" needs the event to
// have reached its database, while the other wording comes up when only the service has been told.
test.each<[string, () => unknown, OncePhase]>([
  [
    "the other device opened it before",
    openOnTablet,
    { name: "closed", why: "This view-once photo was already opened." },
  ],
  [
    "the other device opens it during the download",
    () => {
      // The delay holds the download open for 100 ms, and the check each millisecond puts the
      // event in the middle of it. The wait itself must not be awaited: the viewing that fills
      // openings begins only after this function has returned.
      service.controls!.rule({ match: "GET /media/{id}", delayMs: 100 });
      void vi.waitUntil(() => openings.size > 0, { interval: 1 }).then(hearOfTablet);
    },
    { name: "closed", why: "You already opened this view-once photo." },
  ],
  [
    "the other device opens it during the download, and word of it is late",
    () => {
      // The tablet opens the photo after the download, just before the phone reads the file. No
      // event arrives, and still the viewing must end as closed.
      const { read } = fileStore;
      vi.spyOn(fileStore, "read").mockImplementationOnce((downloaded) =>
        openOnTablet().then(() => read(downloaded)),
      );
    },
    { name: "closed", why: "This view-once photo was already opened." },
  ],
  [
    "the service can't be asked",
    () => service.controls!.rule({ match: "GET /media/{id}/meta", outcome: { fail: "internal" } }),
    { name: "failed" },
  ],
  [
    "a hotel's login page answers",
    () => vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(new Response("Welcome", { status: 403 })),
    { name: "failed" },
  ],
  [
    "the download fails",
    () => service.controls!.rule({ match: "GET /media/{id}", outcome: { fail: "internal" } }),
    { name: "failed" },
  ],
])("nothing is shown or left behind when %s", async (_what, happen, outcome) => {
  await happen();
  const viewing = look()!;
  await viewing.open();
  expect([phase, copies()]).toEqual([outcome, []]);

  // A failure is not final: the same viewing can be opened again, and this time it gets its photo.
  if (outcome.name === "failed") {
    await viewing.open();
    expect(phase?.name).toBe("loading");
  }
  viewing.close();
  // The message keeps its file after a failure, for another try, and loses it when the photo was
  // opened elsewhere.
  expect([copies(), state()?.file !== null]).toEqual([[], outcome.name === "failed"]);
});

test.each(["reveal", "fail"] as const)(
  "opened elsewhere while it is drawn, it closes (%s)",
  async (outcome) => {
    const viewing = look()!;
    await viewing.open();
    // The event falls between the download and the end of drawing. Whether the picture then
    // appears or can't be drawn, the phase must be "closed", not "showing" or "failed".
    hearOfTablet();
    viewing[outcome]();
    expect([phase?.name, copies()]).toEqual(["closed", []]);
    viewing.close();
  },
);

test("closed before it was seen, it opens again, also for who comes back during the download", async () => {
  service.controls!.rule({ match: "GET /media/{id}", delayMs: 100 });
  const first = look()!;
  // Not awaited, so that the first viewing closes in the middle of its download and the second
  // begins before that is over. The late one must neither leave a copy of its own nor remove the
  // other's: exactly one remains.
  const late = first.open();
  await vi.waitUntil(() => openings.size > 0, { interval: 1 });
  first.close();
  const second = look()!;
  await Promise.all([late, second.open()]);
  expect([phase?.name, copies().length]).toEqual(["loading", 1]);

  second.close();
  // Nothing was revealed, so closing removes the copy but leaves the message its file, and the
  // tablet can still open it.
  expect([copies(), state()]).toMatchObject([[], { openedByMe: false, file: { blobId: photo.blobId } }]);
  expect(await opensOnTablet()).toBe(true);
});

async function receivePhoto() {
  const sealed = await sealFile(await writeFile("cache/photo.jpg", randomBytes(1000)), uuidv7());
  void ana.api; // the upload is hers
  const blob = await uploadFile({ uri: sealed.uri, mime: "application/octet-stream", purpose: "attachment" });
  const messageId = uuidv7();
  const content = { e2ee: 1, sk: "key", it: 0, dv: ana.id, n: "n", c: "c", sg: "sg" };
  const clientTs = new Date().toISOString();
  ana.request({
    ...{ type: "message.send", id: messageId, conversationId: chat, kind: "viewonce", content, clientTs },
    attachmentIds: [blob.id],
  });

  // The phone's side is written straight into its database, under the id that the service has for
  // the message and with the key and nonce that sealing gave.
  const { key, nonce, size } = sealed;
  addMessage(db, messageId, 1, {
    ...{ conversationId: chat, senderId: ana.userId, kind: "viewonce", serverTs: Date.now() },
    content: {
      type: "viewonce",
      media: "image",
      attachments: [{ blobId: blob.id, mime: "image/jpeg", size, key, nonce }],
    },
  });
  // Read for its effect alone: from here on the requests are the phone's, as the upload above was
  // the sender's.
  void phone.api;
  return { messageId, blobId: blob.id };
}

function look() {
  const message = { db, messageId: photo.messageId, meId: phone.userId };
  return OnceViewing.begin(message, (next) => {
    phase = next;
  });
}

function state() {
  const view = viewOnceView(db, photo.messageId, phone.userId);
  return view && { file: view.file, openedByMe: view.openedByMe };
}

/**
 * Looks into the folder and not into the database, so a copy that no message knows of is seen as
 * well.
 */
function copies() {
  return fileStore.list(OPENED_DIR).map(({ name }) => name);
}

/**
 * Asks for the meta data only, so that the question itself does not use the photo up.
 */
async function opensOnTablet() {
  return (await tablet.fetch(`/media/${photo.blobId}/meta`)).ok;
}

/**
 * Tells the service and not the phone, as hearOfTablet does the reverse. Tests can thus have
 * either one without the other.
 */
async function openOnTablet() {
  await tablet.fetch(`/conversations/${chat}/messages/${photo.messageId}/opened`, { method: "POST" });
}

/** The event that the service sends then. */
function hearOfTablet() {
  const { messageId } = photo;
  const createdAt = new Date().toISOString();
  applyViewOnceOpened(db, { messageId, userId: phone.userId, createdAt }, phone.userId);
}
