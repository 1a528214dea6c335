/*
 * Runs the backup of sender keys and message marks between test phones and a test service, under
 * fake timers. Ana's message gives Ben a sender key to back up, and his marks on it are the second
 * kind of entry. The cases restore on Ben's own phone or on one set up from it, then let changes,
 * old pages and holds cut into a running upload. What must survive is the newest local state.
 */
import { eq } from "drizzle-orm";
import { beforeEach, expect, test, vi } from "vitest";
import { messages } from "../db/schema/chats";
import { restoredMarks } from "../db/schema/encryption";
import type { KeyBackupPage } from "../model/keys";
import { sealMarkEntry } from "./backupEntries";
import { createE2ee } from "./core";
import { markAllForBackup } from "./keyBackup";
import { randomBytes } from "./primitives";
import { sessionFrom } from "./session";
import { type SentMessage, TestPhone, TestService } from "./testing/phones";

const HELLO = { type: "text", text: "hello" };

let service: TestService;
let ana: TestPhone;
let ben: TestPhone;
let message: SentMessage;

beforeEach(async () => {
  // Comes before the phones are made, so that the delays of their backups run on the test's clock.
  // The function returned below is run by vitest after each test.
  vi.useFakeTimers();
  service = new TestService();
  [ana, ben] = [new TestPhone(service), new TestPhone(service)];
  message = await ana.send(service.newChat(ana, ben));
  await ben.sync();
  ben.receive(message);
  return () => vi.useRealTimers();
});

/**
 * Identity and device keys stay the same and only the last argument is fresh. The session is
 * replaced as an object, which is what a running restore compares.
 */
function takeNewKeys(phone: TestPhone) {
  const { userId, deviceId, identity, device } = phone.session!;
  phone.session = sessionFrom(userId, deviceId, identity.secretKey, device.secretKey, randomBytes(16));
}

/**
 * There is no where clause, so every message on the phone changes. The row counts as not backed up
 * unless marks says otherwise, because the spread comes last.
 */
const mark = (phone: TestPhone, marks: Partial<typeof messages.$inferInsert>) =>
  phone.db
    .update(messages)
    .set({ marksBackedUp: false, ...marks })
    .run();
const marksOf = (phone: TestPhone) =>
  phone.db
    .select({ starredAt: messages.starredAt, hidden: messages.hiddenLocally, saved: messages.marksBackedUp })
    .from(messages)
    .where(eq(messages.id, message.id))
    .get();

test("a new phone reads old messages and gets back what was marked", async () => {
  mark(ben, { starredAt: 5 });
  await ben.core.uploadBackup();
  const tablet = new TestPhone(service, ben);
  // The sender key is still missing here; the restore brings it and then retries what could not be
  // decrypted.
  expect(tablet.receive(message)).toBeNull();
  expect(await tablet.core.restoreFromBackup(tablet.db, tablet.session!)).toBe(1);
  expect(tablet.db.select().from(messages).get()).toMatchObject({ content: HELLO, starredAt: 5 });

  // This phone never received the message, so the mark has no row to go to and waits in
  // restoredMarks.
  const empty = new TestPhone(service, ben);
  await empty.core.restoreFromBackup(empty.db, empty.session!);
  expect(empty.db.select().from(restoredMarks).all()).toEqual([
    { messageId: message.id, starredAt: 5, hidden: false },
  ]);
});

// The backup holds star 5 in each case. A local change still waiting for its upload wins: 9 stays
// 9 and remains unsaved.
test.each([
  ["older than a star not yet saved", { starredAt: 9 }, { starredAt: 9, hidden: false, saved: false }],
  ["older than a removed star", { starredAt: null }, { starredAt: null, hidden: false, saved: false }],
  ["older than a delete for me", { hiddenLocally: true }, { starredAt: 5, hidden: true, saved: false }],
  ["not changed since", { marksBackedUp: true }, { starredAt: 5, hidden: false, saved: true }],
])("a restored mark that is %s", async (_, change, expected) => {
  mark(ben, { starredAt: 5 });
  await ben.core.uploadBackup();
  mark(ben, change);
  // The end of the restore schedules an upload, but the clock isn't moved, so saved shows what the
  // restore itself left.
  await ben.core.restoreFromBackup(ben.db, ben.session!);
  expect(marksOf(ben)).toEqual(expected);
});

test("a forged or exchanged entry restores nothing", async () => {
  mark(ben, { starredAt: 5 });
  await ben.core.uploadBackup();
  const entries = [...service.backups.get(ben.userId)!.values()];
  const [first, second] = entries.map((entry) => entry.id);
  const forged = sealMarkEntry(randomBytes(32), { messageId: message.id, starredAt: 1, hidden: true });
  // The two real entries swap ids, and the third is sealed with a random key. What opens neither
  // as a key nor as a mark is not counted.
  const exchanged = [{ ...entries[0], id: second }, { ...entries[1], id: first }, forged];
  const tablet = new TestPhone(service, ben);
  const page = { identity: null, entries: exchanged, nextCursor: null };
  expect(await tablet.core.restoreFromBackup(tablet.db, tablet.session!, page)).toBe(0);
  expect(tablet.db.select().from(restoredMarks).all()).toEqual([]);
});

// Upload 1 carries the sender keys, upload 2 the marks. New keys make the first upload not count,
// so it is sealed again; a star changed from 5 to 7 no longer matches the uploaded row, stays
// unsaved and goes up in another round.
test.each([
  ["new keys, while the sender keys go up", 1, () => takeNewKeys(ben)],
  ["another star, while the marks go up", 2, () => mark(ben, { starredAt: 7 })],
])("%s: the backup ends as things are now", async (_, uploadNumber, change) => {
  // The hook below belongs to the service both phones share; with Ana unbound, the count is Ben's
  // alone.
  ana.core.bindE2ee(null);
  mark(ben, { starredAt: 5 });
  let uploads = 0;
  service.beforeRequest = (name) => {
    // The entries are already sealed when putBackup is called, so the change can't slip into them.
    if (name === "putBackup" && ++uploads === uploadNumber) change();
  };
  await ben.core.uploadBackup();
  const tablet = new TestPhone(service, ben);
  expect(await tablet.core.restoreFromBackup(tablet.db, tablet.session!)).toBe(1);
  expect(tablet.db.select().from(restoredMarks).get()?.starredAt).toBe(marksOf(ben)?.starredAt);
});

test("a page that left the service before the last upload changes no mark", async () => {
  mark(ben, { starredAt: 5 });
  await ben.core.uploadBackup();
  const keys = service.keysFor(ben.userId);
  const oldPage = await keys.backup();
  const answer = Promise.withResolvers<KeyBackupPage>();
  // A second core on Ben's session and database, whose backup request stays open until the test
  // hands over the old page.
  const core = createE2ee({ session: () => ben.session, keys: { ...keys, backup: () => answer.promise } });
  core.bindE2ee(ben.binding);

  mark(ben, { starredAt: 9 });
  const upload = core.uploadBackup();
  // The upload must start first, since none begins during a restore. The restore then begins
  // before that upload is saved, so star 9 stays marked as waiting and the old page with star 5
  // can't replace it.
  const restore = core.restoreFromBackup(ben.db, ben.session!);
  await upload;
  answer.resolve(oldPage);
  await restore;
  expect(marksOf(ben)).toEqual({ starredAt: 9, hidden: false, saved: false });
  await vi.advanceTimersByTimeAsync(2000);
  expect(marksOf(ben)?.saved).toBe(true);
});

test("held back while a restore is due, everything goes up in one run afterwards", async () => {
  await ben.core.uploadBackup();
  // Set as already saved, so that only markAllForBackup can make it wait again.
  mark(ben, { starredAt: 5, marksBackedUp: true });
  markAllForBackup(ben.db);
  ana.core.bindE2ee(null);
  const uploads: string[] = [];
  service.beforeRequest = (name) => uploads.push(name);
  ben.core.holdBackups(true);
  ben.core.scheduleBackup(0);
  await ben.core.uploadBackup();
  await vi.advanceTimersByTimeAsync(5000);
  expect(uploads).toEqual([]);

  ben.core.holdBackups(false);
  // hold(false) has already set the timer, and a second call keeps it: one run, with one request
  // for keys and one for marks.
  ben.core.scheduleBackup();
  await vi.advanceTimersByTimeAsync(2000);
  expect(uploads).toEqual(["putBackup", "putBackup"]);
  expect(marksOf(ben)?.saved).toBe(true);
});
