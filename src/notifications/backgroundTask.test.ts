/*
 * Runs the background notification task as on a closed phone and checks what is shown, scheduled
 * or sent back. Ana speaks through say, which seals each text with her keys and hands it to a
 * service started for these tests; deliver then passes on the pushes for Ben's device, repeated or
 * reordered if a test wants that. Service, database and notificationPhone are shared by all tests,
 * so beforeEach resets the phone, empties kv and makes new accounts with a new chat.
 */
import { eq, sql } from "drizzle-orm";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Device, logIn, startService } from "../../service/testing/people";
import { clearPersisted, persist } from "../auth/storedSignIn";
import { setVerified } from "../crypto/identity";
import { pinIdentity } from "../crypto/identityPins";
import { TestPhone, TestService } from "../crypto/testing/phones";
import { db } from "../db/connection";
import { conversations } from "../db/schema/chats";
import { senderKeys } from "../db/schema/encryption";
import { ownShares } from "../db/schema/places";
import { kv, outbox } from "../db/schema/queues";
import { addMember } from "../db/testing/rows";
import { dropSlot, MAIN_SLOT, newSlot } from "../foundation/accountSlots";
import { KEYS, secureStorage } from "../foundation/secureStorage";
import { setApiUrl } from "../foundation/serverAddress";
import { STOPPED } from "../location/sharing/ownShares";
import type { AuthResponse } from "../model/account";
import { uuidv7 } from "../model/ids";
import { setAppPhase } from "../platform/appState.node";
import { notificationPhone, notifications } from "../platform/notifications.node";
import { defineNotificationTask } from "./backgroundTask";
import { ACTION_REPLY } from "./kinds";
import { CALL_PLAN } from "./reminders/callPlans";
import { reminderKeeper } from "./reminders/keptReminders";
import { sendAnswer } from "./sendAnswer";
import { deliverPushes, type Pushes } from "./testing/deliverPushes";

// Ben's phone with the app closed. Ana's messages are sealed, and come as the service pushes them.

let service: Awaited<ReturnType<typeof startService>>;
let ana: Device;
let anaKeys: TestPhone;
let ben: AuthResponse;
let anaName: string;
let chat: string;

beforeAll(async () => {
  service = await startService();
  // Registers the task that some tests below fetch by its name and call directly.
  defineNotificationTask();
  setAppPhase("background");
});
afterAll(() => service.close());

/**
 * Part of the account names: the service lives through all tests, so each one needs names of its
 * own.
 */
let round = 0;
beforeEach(async () => {
  notificationPhone.reset();
  // Preferences are kept in kv, so a lock set by one test would otherwise silence the next.
  db.delete(kv).run();
  anaName = `ana${++round}`;
  const benName = `ben${round}`;
  await service.join(anaName, benName);
  ana = await service.signIn(anaName);
  await ana.api.me.update({ displayName: "Ana" });
  ben = await logIn(benName);
  await persist(ben, MAIN_SLOT);
  chat = (await ana.api.conversations.createDirect(ben.user.id)).id;

  // A second, separate service, just for the keys. Ana's and Ben's test phones meet there so that
  // her messages are really sealed and his side really holds what opens them.
  const keys = new TestService();
  const [sender, receiver] = [ana.userId, ben.user.id].map((userId) => {
    keys.accounts.set(userId, { identityKey: null, devices: [] });
    const phone = new TestPhone(keys, { userId });
    phone.addChat(chat, "direct");
    return phone;
  });
  keys.setPeople(chat, [ana.userId, ben.user.id]);
  anaKeys = sender;
  // This message brings Ana's sender key to Ben's test phone. It never reaches the other service,
  // so the first message from say is still number 1 in the chat.
  await anaKeys.send(chat);
  await receiver.sync();
  // Hands the received keys to the database that the task reads. Without them each text would show
  // as "New message".
  db.insert(senderKeys).values(receiver.db.select().from(senderKeys).all()).run();
  db.insert(conversations).values({ id: chat, kind: "direct", createdAt: 1, updatedAt: 1 }).run();
});

/**
 * The parts of a notification that are compared. The values are unknown so that a case can also
 * give a matcher such as expect.stringMatching.
 */
type Look = Partial<Record<"title" | "subtitle" | "body" | "category" | "channel", unknown>>;

// Each case has a name, what happens, and the notifications expected at the end. Fields a case
// leaves out aren't compared, one given as undefined must be undefined, and the number of
// notifications has to match.
test.each<[what: string, happens: () => Promise<unknown>, expected: Look[]]>([
  ["a message", () => say("Hello\nBen"), [{ title: "Ana", body: "Hello\nBen", category: "message" }]],
  [
    "several in one notification, the newest first",
    () => say("One", "Two\n lines", "Three"),
    [{ title: "Ana", subtitle: "3 new messages", body: "Three\nTwo lines\nOne", channel: "messages" }],
  ],
  [
    "seven, of which the oldest makes room but counts",
    () => say("1", "2", "3", "4", "5", "6", "7"),
    [{ subtitle: "7 new messages", body: "7\n6\n5\n4\n3\n2" }],
  ],
  ["the beginning of a long one", () => say("😀".repeat(181)), [{ body: "😀".repeat(180) }]],
  [
    "that there is one which doesn't open",
    () => {
      // Without the sender key the text can't be opened, but the title still names Ana.
      db.delete(senderKeys).run();
      return say("Hi");
    },
    [{ title: "Ana", body: "New message" }],
  ],

  ["each message once, however often it comes", () => say("Hi").then(() => deliver(twice)), [{ body: "Hi" }]],
  ["late ones too", () => say("One", "Two").then(() => deliver(backwards)), [{ body: "One\nTwo" }]],
  [
    "nothing again that the person has wiped away",
    async () => {
      await say("Hi");
      // Keeps the pushes so that the very same ones can come again after the notification is gone.
      const pushes = await deliver();
      notificationPhone.shown = [];
      await deliver(() => pushes);
    },
    [],
  ],
  [
    "only what is unread when the next one comes",
    async () => {
      await say("One", "Two");
      await deliver();
      // Reads up to "One", the first message. "Two" and "Three" remain, hence 2 new messages.
      db.update(conversations).set({ myReadSeq: 1 }).where(eq(conversations.id, chat)).run();
      await say("Three");
    },
    [{ subtitle: "2 new messages", body: "Three\nTwo" }],
  ],

  [
    "less, and quietly, when one is deleted",
    async () => {
      // Takes the id of "Two"; the notification must then shrink to "Three" and "One".
      const [, second] = await say("One", "Two", "Three");
      await deliver();
      remove(second);
    },
    [{ title: "Ana", subtitle: "2 new messages", body: "Three\nOne", channel: "message-updates" }],
  ],
  ["nothing when the only one is deleted", () => say("Hi").then(([id]) => remove(id)), []],
  [
    "nothing of one that was deleted before it came",
    () =>
      say("Hi")
        .then(([id]) => remove(id))
        .then(() => deliver(backwards)),
    [],
  ],

  [
    "no word of a locked chat, though the service hasn't heard of the lock",
    async () => {
      // Shown in full before the lock. The expected body has no words at all, so "Before" must
      // disappear as well.
      await say("Before");
      await deliver();
      // The lock is written on this phone alone; the service goes on pushing as before.
      db.insert(kv)
        .values({ key: "prefs", value: JSON.stringify({ lockedChats: [chat] }) })
        .run();
      await say("Secret");
    },
    [{ title: undefined, subtitle: "2 new messages", body: "New message", category: undefined }],
  ],
  [
    "no word when previews are off, though the service hasn't heard of that",
    async () => {
      // Changes just the stored sign-in, not the account at the service.
      await persist({ ...ben, user: { ...ben.user, pushPreviews: false } }, MAIN_SLOT);
      await say("Secret");
    },
    [{ title: undefined, body: "New message", category: undefined }],
  ],
  ["nothing of a muted chat", () => mute("none").then(sayTwoWays), []],
  ["only mentions where no more is wanted", () => mute("mentions").then(sayTwoWays), [{ body: "@ben" }]],

  [
    "for an account that was put aside only that something came",
    async () => {
      await say("Secret");
      const other = newSlot();
      // Ben moves to another slot and Ana takes the main one, so the push is for an account whose
      // database isn't open.
      await persist(ben, other);
      await persist(await logIn(anaName), MAIN_SLOT);
      await deliver();
      // The slot has to go again, or the following tests would find one more account signed in.
      await clearPersisted(other);
      dropSlot(other);
    },
    [{ title: undefined, body: expect.stringMatching(/^New message for @ben/), category: undefined }],
  ],
  [
    "a message to each of two accounts that are in the chat",
    async () => {
      const other = newSlot();
      await persist(await logIn(anaName), other);
      await say("Hi");
      // Doubles each push and addresses the copies to Ana. They come first, which is why her
      // notification is the first one expected.
      await deliver((pushes) => [
        ...pushes.map((push) => ({ ...push, data: { ...push.data, to: ana.userId } })),
        ...pushes,
      ]);
      await clearPersisted(other);
      dropSlot(other);
    },
    [{ body: expect.stringMatching(/^New message for @ana/) }, { title: "Ana", body: "Hi" }],
  ],
  ["nothing for an account that was signed out", () => say("Hi").then(() => clearPersisted(MAIN_SLOT)), []],
])("the closed phone shows %s", async (_what, happens, expected) => {
  await happens();
  // Comes after every case, including those that have already delivered by themselves.
  await deliver();
  // Picks all compared fields by name, so that a missing one is there as undefined.
  const shown = notificationPhone.shown.map(({ content }): Look => {
    const { title, subtitle, body, category, channel } = content;
    return { title, subtitle, body, category, channel };
  });
  expect(shown).toMatchObject(expected);
});

test("one account's clearing leaves the other its notification and its reminders", async () => {
  const [id] = await say("Sunday");
  await deliver();
  const plan = (name: string, to: string) =>
    notifications.schedule(name, { body: "", data: { to }, channel: "reminders" }, { at: 1000 });
  // Two kinds of reminder for the same message, both Ben's. Ana gets a third one with another
  // time.
  const names = [`remind-${id}-1000`, `callplan-${id}`];
  for (const name of names) await plan(name, ben.user.id);
  await plan(`remind-${id}-2000`, ana.userId);
  const task = notificationPhone.tasks.get("brevanost.notifications")!;
  // Says that the message is gone for one account, as a push would.
  const takeBack = (to: string) => task({ data: { type: "message.gone", messageId: id, to } });
  await takeBack(ana.userId);
  // Ana's reminder is gone, while Ben's two and his notification are untouched.
  expect([...notificationPhone.scheduled.keys()]).toEqual(names);
  expect(notificationPhone.shown).toHaveLength(1);
  await takeBack(ben.user.id);
  expect([notificationPhone.scheduled.size, notificationPhone.shown.length]).toEqual([0, 0]);
});

test("nothing reminds of a message that was deleted meanwhile", async () => {
  const [id] = await say("Sunday");
  // The last name belongs to another message and has to survive.
  for (const name of [`remind-${id}-1000`, `callplan-${id}`, "remind-other-1000"]) {
    await notifications.schedule(name, { body: "", data: {}, channel: "reminders" }, { at: 1000 });
  }
  remove(id);
  await deliver();
  expect([...notificationPhone.scheduled.keys()]).toEqual(["remind-other-1000"]);
});

// The task schedules the reminder from the sealed message alone; then the keeper of the running
// app gets an empty list, as if it hadn't stored the plan yet.
test("a planned call that was only read in its notification reminds of itself, and the keeper knows it", async () => {
  const at = Date.now() + 3_600_000;
  // The sender is taken out before the request, as in say.
  const { senderId: _, ...sealed } = await anaKeys.send(chat, {
    ...{ type: "callplan", title: "Picnic", at: new Date(at).toISOString() },
    ...{ kind: "video", link: "https://tolvex.example/call" },
  });
  ana.request(sealed);
  await deliver();
  const planned = [...notificationPhone.scheduled];
  expect(planned).toMatchObject([
    [`callplan-${sealed.id}`, { when: { at }, content: { title: "📅 Picnic is starting" } }],
  ]);

  const isNews = () => true; // the app opens before it has fetched the message
  // As long as the plan may be news, its absence from the list is no reason to cancel it.
  await reminderKeeper(CALL_PLAN, ben.user.id, isNews)([]);
  expect([...notificationPhone.scheduled]).toEqual(planned);
  // Without isNews the same empty list means that the plan no longer exists, and the reminder
  // goes.
  await reminderKeeper(CALL_PLAN, ben.user.id)([]);
  expect(notificationPhone.scheduled.size).toBe(0);
});

test("each message is reported as delivered once, under Ben's name", async () => {
  await say("One", "Two");
  await deliver(twice);
  // Keeps the receipts in Ben's name. Both pushes came twice, yet 1 and 2 may each appear once.
  const receipts = ana.received("receipt").filter(({ userId }) => userId === ben.user.id);
  expect(receipts.map(({ deliveredSeq }) => deliveredSeq)).toEqual([1, 2]);
});

test("what was stopped without a connection ends with the next push, unless another device has begun it anew", async () => {
  // Begins a live location at the service from Ben's device, under the given key.
  const share = (keyId: string) =>
    service.deviceOf(ben).fetch(`/conversations/${chat}/live-location`, {
      method: "PUT",
      body: JSON.stringify({ minutes: 15, sealed: { keyId, keys: [] } }),
      headers: { "content-type": "application/json" },
    });
  const [stopped, newer] = ["a".repeat(16), "b".repeat(16)];
  const people = { madeAt: 0, people: [], devices: [] };
  const key = { ...people, keyId: stopped, key: "", signingPublic: "", signingSecret: "" };
  // Ben's phone has stopped this share, but the service hasn't heard of it: isSettled is false.
  db.insert(ownShares)
    .values({ conversationId: chat, userId: ben.user.id, until: STOPPED, isSettled: false, key })
    .run();
  // First the service holds the newer key, which isn't the one stopped here, so no end is sent.
  // Then it holds the stopped key, and one end arrives. The count runs over both rounds.
  for (const [keyId, ended] of [
    [newer, 0],
    [stopped, 1],
  ] as const) {
    await share(keyId);
    await say("Where are you?");
    // In a process that has just begun, the address of the account's own server is yet to be read.
    await setApiUrl(null);
    await secureStorage.set(KEYS.apiUrl, service.url);
    await deliver();
    expect(ana.received("live.unshare")).toHaveLength(ended);
  }
});

test("what nobody understands, and a list that fails, end no task", async () => {
  const task = notificationPhone.tasks.get("brevanost.notifications")!;
  // Events with no data, the wrong type or broken JSON. The test fails if the task throws on one
  // of them.
  const strange = [null, 7, {}, { data: null }, { data: { dataString: "{" } }, { actionIdentifier: "reply" }];
  for (const event of strange) await task(event);
  // From here on the phone's list of notifications fails; the new message must be shown
  // nevertheless.
  notificationPhone.isBroken = true;
  await say("Hi");
  await deliver();
  expect(notificationPhone.shown).toHaveLength(1);
});

test("an answer that is handed over again is neither sent twice nor given back", async () => {
  const answer = { id: uuidv7(), userId: ben.user.id, conversationId: chat, text: "Yes", isToSealed: true };
  const waiting = { code: "waiting" }; // this phone has no keys to send it with
  // The answer is rejected as waiting but stays in the outbox under its id.
  await expect(sendAnswer(answer, null)).rejects.toMatchObject(waiting);
  addMember(db, chat, ana.userId);
  pinIdentity(db, ana.userId, "the one that was compared");
  setVerified(db, ana.userId, true);
  // Ana's identity was verified and is now another one, which stops new answers with
  // "code-changed".
  pinIdentity(db, ana.userId, "another");
  // The same id is already queued, so it is still waiting: it gets no second entry and isn't
  // refused for the changed identity.
  await expect(sendAnswer(answer, null)).rejects.toMatchObject(waiting);
  expect(db.select().from(outbox).all()).toMatchObject([{ payload: { id: answer.id } }]);
  await expect(sendAnswer({ ...answer, id: uuidv7() }, null)).rejects.toMatchObject({ code: "code-changed" });
});

test("whoever answers on a full disk hears that it wasn't sent", async () => {
  const content = { data: { conversationId: chat, to: ben.user.id } };
  const notification = { request: { identifier: "news", content } };
  // SQLite refuses all writes from here on, which stands in for the full disk.
  db.run(sql`pragma query_only = on`);
  await notificationPhone.tasks.get("brevanost.notifications")!({
    ...{ actionIdentifier: ACTION_REPLY, userText: "Yes", notification },
  });
  // The database is shared, so writing must be possible again for whatever follows.
  db.run(sql`pragma query_only = off`);
  expect(notificationPhone.shown).toMatchObject([{ content: { title: "Couldn't send your reply" } }]);
});

const twice = (pushes: Pushes) => [...pushes, ...pushes];
const backwards = (pushes: Pushes) => pushes.toReversed();

/**
 * Without reach the pushes go through as they are. The result can be kept and delivered again.
 */
const deliver = (reach?: (pushes: Pushes) => Pushes) => deliverPushes(service, ben.deviceId, reach);

/** Answers the messages' ids. */
async function say(...texts: string[]): Promise<string[]> {
  const ids: string[] = [];
  for (const text of texts) {
    const { senderId: _, ...sealed } = await anaKeys.send(chat, { type: "text", text });
    // The mention travels beside the sealed text, since the service can't read it in there.
    const mentions = text === "@ben" ? [ben.user.id] : undefined;
    ana.request({ ...sealed, mentions });
    ids.push(sealed.id);
  }
  return ids;
}

function sayTwoWays() {
  // One message without a mention and one with it, so that the two levels of muting can be told
  // apart.
  return say("Hi", "@ben");
}

function remove(messageId: string) {
  ana.request({ type: "message.delete", messageId });
}

async function mute(level: "mentions" | "none") {
  // Set at the service from Ben's own device, until a time far enough off for the mute to hold
  // throughout the tests.
  await service.deviceOf(ben).api.conversations.mute(chat, "2100-01-01T00:00:00Z", level);
}
