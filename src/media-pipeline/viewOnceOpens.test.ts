/*
 * Follows view-once messages through an in-memory database and a local server that answers as each
 * test tells it: opens are recorded or applied, then the view, the sweep and the reports are read
 * back. Every test gets a fresh database with one group chat, while the server is started once for
 * all of them. Messages carry the service time 1000 by default and are looked at 2000, which is
 * before they expire.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { withChangeTime } from "../db/changeTimes";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { ANA, addChat, addMember, addMessage, BEN, ME } from "../db/testing/rows";
import { setApiUrl } from "../foundation/serverAddress";
import { startAnsweringServer } from "../foundation/testing/answeringServer";
import { VIEW_ONCE_KEPT_MS } from "../model/content";
import { viewOnceStatus } from "./viewOnce";
import { applyViewOnceOpened, recordOwnOpen, sweepViewOnce, unreportedOpens } from "./viewOnceOpens";
import { reportViewOnceOpens } from "./viewOnceReports";
import { viewOnceMessageFor, viewOnceView } from "./viewOnceView";
import { startShowing, stopShowing } from "./viewOnceViewers";

let server: Awaited<ReturnType<typeof startAnsweringServer>>;
let db: AppDatabase;

beforeAll(async () => {
  server = await startAnsweringServer();
  await setApiUrl(server.url);
});
afterAll(() => server.close());
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
  addChat(db, "chat", { kind: "group" });
});

const content = (blobId: string, file = {}) => ({
  type: "viewonce",
  media: "image",
  attachments: [{ blobId, mime: "image/jpeg", size: 1, key: "k", nonce: "n", ...file }],
});
const add = (id: string, message: Parameters<typeof addMessage>[3] = {}) =>
  addMessage(db, id, 1, { kind: "viewonce", content: content(id), serverTs: 1000, ...message });
const state = (id: string, now = 2000) => viewOnceView(db, id, ME, now);
const opened = (messageId: string, userId: string) => ({
  ...{ messageId, userId, createdAt: new Date(1500).toISOString() },
});

test("a received photo opens once, and nothing leads to it afterwards", () => {
  add("photo");
  // `viewOnceView` passes on the moment of expiry while it runs, and `withChangeTime` hands it
  // back next to the value.
  const { value, changesAt } = withChangeTime(() => state("photo"));
  expect([value?.file?.blobId, changesAt]).toEqual(["photo", 1000 + VIEW_ONCE_KEPT_MS]);
  expect([viewOnceMessageFor(db, "photo"), sweepViewOnce(db, ME, 2000)]).toEqual(["photo", []]);

  startShowing("photo");
  recordOwnOpen(db, "photo", ME, 2000);
  // Neither the sweep nor the own open that comes back from the service takes it from under the person's eyes.
  applyViewOnceOpened(db, opened("photo", ME), ME);
  // The recorded open already makes the message over, so the showing mark alone holds the sweep
  // back. Once it is lifted, the same call clears the content and gives the file.
  expect(sweepViewOnce(db, ME, 2000)).toEqual([]);
  stopShowing("photo");
  expect(sweepViewOnce(db, ME, 2000)).toEqual([{ blobId: "photo", mime: "image/jpeg" }]);
  expect(state("photo")).toMatchObject({ file: null, openedByMe: true });
  expect(viewOnceStatus(state("photo")!)).toBe("Opened");
  expect(viewOnceMessageFor(db, "photo")).toBeNull();
});

test("a photo for a group stays for those who haven't seen it yet", () => {
  add("photo");
  applyViewOnceOpened(db, opened("photo", BEN), ME);
  expect(state("photo")?.file?.blobId).toBe("photo");
});

// The last column tells whether the sweep gives a file. The exact moment 1000 + VIEW_ONCE_KEPT_MS
// already counts as expired, and without a service time nothing expires. An own message is cleared
// once it is sent, with no open needed.
test.each<[string, Parameters<typeof addMessage>[3], number, string | null, boolean]>([
  ["unseen for too long", {}, 1000 + VIEW_ONCE_KEPT_MS, "Expired", true],
  ["not yet at the service's time", { serverTs: null }, 1000 + VIEW_ONCE_KEPT_MS, null, false],
  ["mine, still to be sent", { senderId: ME, status: "pending" }, 2000, "Sending…", false],
  ["mine, and it could not be sent", { senderId: ME, status: "failed" }, 2000, "Not sent", false],
  ["mine, and sent", { senderId: ME }, 2000, "Sent", true],
])("%s", (_what, message, now, status, isCleared) => {
  add("photo", message);
  expect(viewOnceStatus(state("photo", now)!)).toBe(status);
  expect(sweepViewOnce(db, ME, now).length > 0).toBe(isCleared);
});

test("its sender sees how many of those who tell have opened it", () => {
  add("photo", { senderId: ME });
  addMember(db, "chat", ME);
  addMember(db, "chat", ANA, { readSeq: 0 });
  addMember(db, "chat", BEN, { readSeq: 0 });
  // Only Ana and Ben count, which makes the 2: "quiet" shares no read position, "gone" left at
  // 500, before the message of 1000, and "late" joined at 1500, after it.
  addMember(db, "chat", "quiet");
  addMember(db, "chat", "gone", { readSeq: 0, leftAt: 500 });
  addMember(db, "chat", "late", { readSeq: 0, joinedAt: 1500 });
  applyViewOnceOpened(db, opened("photo", ANA), ME);
  expect(viewOnceStatus(state("photo")!)).toBe("Opened by 1 of 2");
  applyViewOnceOpened(db, opened("photo", BEN), ME);
  expect(viewOnceStatus(state("photo")!)).toBe("Opened");
});

test("the service learns of each open once, and later when it can't be reached", async () => {
  for (const id of ["one", "two", "three"]) {
    add(id);
    recordOwnOpen(db, id, ME, 2000);
  }
  // The 404 is a refusal for good, so "one" is marked as reported. The 503 ends the run at "two",
  // and "three" is not even tried.
  server.answer({ status: 404 }, { status: 503 });
  await reportViewOnceOpens(db, ME);
  expect(unreportedOpens(db, ME).map(({ messageId }) => messageId)).toEqual(["two", "three"]);

  server.answer({ status: 204 });
  const running = reportViewOnceOpens(db, ME);
  // The running report has already read its list of "two" and "three" by now. The second call
  // shares its promise and asks for another round, which picks up "four" without sending the
  // others twice.
  add("four");
  recordOwnOpen(db, "four", ME, 3000);
  await Promise.all([running, reportViewOnceOpens(db, ME)]);
  expect(server.seen.map(({ method, path }) => `${method} ${path}`)).toEqual(
    ["two", "three", "four"].map((id) => `POST /v1/conversations/chat/messages/${id}/opened`),
  );
  expect(unreportedOpens(db, ME)).toEqual([]);
});
