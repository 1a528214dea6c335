/*
 * Checks that messages, keys and reactions stay closed to those they aren't meant for, even when
 * the service hands out false data or a member seals something odd. Three test phones share one
 * test service, whose accounts, shares, requests and frames the tests change directly. Sending
 * puts key shares and requests at the service, sync fetches and answers them, and receive opens a
 * message or gives null. All of it is made anew before each test.
 */
import { runInThisContext } from "node:vm";
import { eq } from "drizzle-orm";
import { beforeEach, expect, test, vi } from "vitest";
import { messages } from "../db/schema/chats";
import { sealedReactions } from "../db/schema/encryption";
import { uuidv7 } from "../model/ids";
import { acceptChange, changeToNotice, identityOf, setVerified } from "./identity";
import { certifyDevice, sealShare } from "./keyShares";
import { agreementKeyPair, signingKeyPair, toB64, utf8 } from "./primitives";
import { encryptMessage, isEnvelope, newSenderKey } from "./senderKeys";
import { type SentMessage, TestPhone, TestService } from "./testing/phones";

/**
 * Also what arrives when `send` is given no content.
 */
const HELLO = { type: "text", text: "hello" };
/**
 * Its private half is kept nowhere, so no phone here can open what is sealed to it.
 */
const deviceKey = agreementKeyPair().publicKey;

let service: TestService;
let ana: TestPhone;
let ben: TestPhone;
let eve: TestPhone;
let chat: string;
/**
 * Set inside a test and read by the table of changes below, whose functions therefore run only
 * after sending.
 */
let sent: SentMessage;

beforeEach(() => {
  vi.useFakeTimers();
  service = new TestService();
  [ana, ben, eve] = [new TestPhone(service), new TestPhone(service), new TestPhone(service)];
  chat = service.newChat(ana, ben, eve);
  // Vitest runs the returned function after each test, so neither the clock nor a stubbed global
  // leaks into the next.
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

/**
 * Counts every share since the frames were last emptied, not just those of the latest message.
 */
const devicesWithShare = () =>
  service.frames.flatMap((frame) =>
    frame.type === "keys.share" ? frame.shares.map((share) => share.to) : [],
  );

/** The service gives out keys of its own for Ben, with a device that they certify. */
function swapKeysOfBen(): string {
  const identity = signingKeyPair();
  const publicKey = agreementKeyPair().publicKey;
  const deviceId = uuidv7();
  // Signed by the new identity itself, so the certificate fits the account as shown. Only the
  // change of identity can give it away.
  const signature = certifyDevice(identity, ben.userId, deviceId, publicKey);
  service.accounts.set(ben.userId, {
    identityKey: toB64(identity.publicKey),
    devices: [{ deviceId, publicKey: toB64(publicKey), signature }],
  });
  return deviceId;
}

test("a swapped identity key shows, and gets nothing where the right one was verified", async () => {
  await ana.send(chat);
  expect(setVerified(ana.db, ben.userId, true)).toBe(true);
  // The faked clock moves only when told to; without this step the verification and the change
  // would bear the same time.
  vi.setSystemTime(Date.now() + 1);
  const falseDevice = swapKeysOfBen();
  // The plan for the chat was made with the old keys. Forgetting it makes the next message look at
  // Ben's account again.
  ana.core.forgetPlan(chat);

  const { content } = await ana.send(chat);
  expect(isEnvelope(content)).toBe(true);
  expect(changeToNotice(identityOf(ana.db, ben.userId))).toBe(true);
  // Ben is held back while the message still goes out sealed, so the chat goes on for the others.
  expect(ana.core.plans.get(chat)?.held).toEqual([ben.userId]);
  expect(devicesWithShare()).not.toContain(falseDevice);

  // Asking for the key doesn't help; the request waits until the person decides.
  const keyId = String(content.sk);
  const request = {
    id: uuidv7(),
    conversationId: chat,
    keyId,
    fromUserId: ben.userId,
    fromDeviceId: falseDevice,
  };
  service.requests.set(ana.deviceId, [request]);
  await ana.sync();
  expect(devicesWithShare()).not.toContain(falseDevice);
  // Neither answered nor thrown away: after acceptChange the next sync finds the same request,
  // sends the key and removes it.
  expect(service.requests.get(ana.deviceId)).toEqual([request]);
  acceptChange(ana.db, ben.userId);
  await ana.sync();
  expect(devicesWithShare()).toContain(falseDevice);
  expect(service.requests.get(ana.deviceId)).toEqual([]);
});

// The first certificate is well formed but comes from a key that isn't Ben's; the second can't be
// read at all and must not make sending fail.
test.each([
  [
    "a device that its owner never signed",
    () => certifyDevice(signingKeyPair(), ben.userId, eve.deviceId, deviceKey),
  ],
  ["a device with a malformed certificate", () => "?"],
])("%s gets no key", async (_, signature) => {
  const deviceId = uuidv7();
  service.accounts
    .get(ben.userId)!
    .devices.push({ deviceId, publicKey: toB64(deviceKey), signature: signature() });
  await ana.send(chat);
  // Only the added device is left out, and the real devices of Ben and Eve get their keys. Sorted,
  // because the order of shares doesn't matter.
  expect(devicesWithShare().sort()).toEqual([ben.deviceId, eve.deviceId].sort());
});

test("a device that had keys gets no more once the service shows another key for it", async () => {
  await ana.send(chat);
  service.accounts.get(ben.userId)!.devices[0].publicKey = toB64(deviceKey);
  // Forces a new key, which has to be shared again; with the old one nobody would need a share and
  // the test would prove nothing.
  ana.core.retireOwnKeys(ana.db, chat);
  // Drops the shares of the first message, in which Ben's device was rightly included.
  service.frames.length = 0;
  await ana.send(chat);
  expect(devicesWithShare()).toEqual([eve.deviceId]);
});

test("a device that its owner signed out can't read on", async () => {
  const tablet = new TestPhone(service, ben);
  const before = await ana.send(chat);
  // Takes away the tablet, the device that joined Ben's account last.
  service.accounts.get(ben.userId)!.devices.pop();
  ana.core.forgetPlan(chat);
  const after = await ana.send(chat);
  await Promise.all([ben.sync(), tablet.sync()]);
  expect([ben.receive(before), ben.receive(after)]).toEqual([HELLO, HELLO]);
  // The key that the tablet already got still opens the earlier message. The later one needs a key
  // that was never shared with it.
  expect([tablet.receive(before), tablet.receive(after)]).toEqual([HELLO, null]);
});

test("a key that nothing can be sealed to doesn't silence the chat", async () => {
  const publicKey = new Uint8Array(32);
  const account = service.accounts.get(eve.userId)!;
  // Eve's own identity signs the key, so the certificate gives no reason to leave the device out.
  // Ben's share has to go out all the same.
  const signature = certifyDevice(eve.session!.identity, eve.userId, eve.deviceId, publicKey);
  account.devices = [{ deviceId: eve.deviceId, publicKey: toB64(publicKey), signature }];
  const message = await ana.send(chat);
  await ben.sync();
  expect(ben.receive(message)).toEqual(HELLO);
});

// Each row changes one thing about the message and leaves the rest as sent, so each of them must
// be enough to keep it closed.
test.each([
  ["in another message", () => ({ id: uuidv7() })],
  ["in another chat", () => ({ conversationId: service.newChat(ana, ben, eve) })],
  ["of another kind", () => ({ kind: "poll" as const })],
  ["of another sender", () => ({ senderId: eve.userId })],
  ["that was damaged", () => ({ content: { ...sent.content, c: "AAAA" } })],
])("an envelope %s stays closed, and opens afterwards as it was sent", async (_, change) => {
  sent = await ana.send(chat);
  await ben.sync();
  const isClosed = (message: SentMessage) => ben.core.openContent(ben.db, message).undecryptable;
  expect(isClosed({ ...sent, ...change() })).toBe(true);
  // A failed try must not use up or move on the stored key, or one altered copy would close the
  // real message for good.
  expect(isClosed(sent)).toBe(false);
});

// Counting up to the message one step at a time would not end in useful time. From 0 to 2^53 - 1
// there are too many steps, above 2^53 adding 1 no longer changes the number, and 4.5 is never met
// by whole steps.
test.each([
  [0, 2 ** 53 - 1],
  [2 ** 53 - 1, 2 ** 53 + 2],
  [0, 1e300],
  [5, 4.5],
])("opening ends whatever a member signs: a key from %d, a message at %d", async (start, iteration) => {
  const { userId, deviceId, identity } = eve.session!;
  const key = { ...newSenderKey(), iteration: start };
  const sender = { conversationId: chat, userId, deviceId, identity };
  // Signed with Eve's real identity and sealed to Ben's real key, so the share is in order except
  // for its numbers.
  const share = sealShare(key, sender, { deviceId: ben.deviceId, publicKey: ben.session!.device.publicKey });
  service.shares.set(ben.deviceId, [{ ...share, id: uuidv7() }]);
  await ben.sync();

  const origin = { conversationId: chat, messageId: uuidv7(), kind: "text", senderDeviceId: deviceId };
  // Names the iteration without stepping the key there, which would take as long on this side.
  const { envelope } = encryptMessage({ ...key, iteration }, origin, utf8("{}"));
  const message = { ...origin, id: origin.messageId, senderId: userId, content: { ...envelope } };
  // The script below runs in the global scope and can't see the variables of this test.
  vi.stubGlobal("open", () => ben.core.openContent(ben.db, message).undecryptable);
  // An endless loop would also block the timers of the test runner. The timeout of `vm` can break
  // off code that never yields.
  expect(runInThisContext("open()", { timeout: 2000 })).toBe(true);
});

test("a reaction moved to another message stays closed, and nobody takes back another's", async () => {
  const [first, second] = [await ana.send(chat), await ana.send(chat)];
  for (const message of [first, second])
    ana.receive({ ...message, content: { type: "text", text: "hello" } });
  const frame = await ana.core.sealFrame({ type: "reaction.set", messageId: first.id, emoji: "👍" });
  // Fails the test if the reaction would leave in the open, and tells TypeScript which frame it
  // is.
  if (frame.type !== "reaction.sealed.set") throw new Error("Not sealed");
  await ben.sync();
  const reaction = { conversationId: chat, userId: ana.userId, sealed: frame.sealed, createdAt: 1 };
  ben.core.receiveSealedReaction(ben.db, { ...reaction, id: frame.reactionId, messageId: first.id });
  // The same sealed text under another reaction and message. It is kept as a row of its own
  // without an emoji, and the first one stays as it was.
  ben.core.receiveSealedReaction(ben.db, { ...reaction, id: uuidv7(), messageId: second.id });
  const emojis = ben.db
    .select()
    .from(sealedReactions)
    .all()
    .map((row) => row.emoji);
  expect(emojis).toEqual(["👍", null]);
});

test.each([
  ["sealed for another device", () => ({ to: eve.deviceId })],
  ["signed by another account", () => ({ su: ben.userId })],
])("a key share %s is dropped for good", async (_, change) => {
  await eve.send(chat);
  const [share] = service.shares.get(ana.deviceId)!;
  service.shares.set(ana.deviceId, [{ ...share, ...change() }]);
  // Uses the key that was shared with the first message, so no new share comes along that could
  // make up for the altered one.
  const message = await eve.send(chat);
  await ana.sync();
  expect(ana.receive(message)).toBeNull();
  // Taken off the service although it was of no use, so it isn't fetched again with each sync.
  expect(service.shares.get(ana.deviceId)).toEqual([]);
});

test.each(["before", "after"])(
  "a false key under another's device, %s the real one, locks nobody out",
  async (when) => {
    const message = await ana.send(chat);
    const [share] = service.shares.get(ben.deviceId)!;
    const keyId = String(message.content.sk);
    // Eve signs it as herself but names Ana's device and the id of Ana's real key, so only the
    // signer tells the two shares apart.
    const falseShare = sealShare(
      { ...newSenderKey(), keyId },
      { conversationId: chat, userId: eve.userId, deviceId: ana.deviceId, identity: eve.session!.identity },
      { deviceId: ben.deviceId, publicKey: ben.session!.device.publicKey },
    );
    const shares = [{ ...falseShare, id: uuidv7() }, share];
    // Both orders count: a phone that kept the first share for a key id would fail in one, and a
    // phone that kept the last in the other.
    service.shares.set(ben.deviceId, when === "before" ? shares : shares.reverse());
    await ben.sync();
    expect(ben.receive(message)).toEqual(HELLO);
  },
);

test("a false key whose real one was lost is replaced by asking", async () => {
  const message = await ana.send(chat);
  const falseShare = sealShare(
    { ...newSenderKey(), keyId: String(message.content.sk) },
    { conversationId: chat, userId: eve.userId, deviceId: ana.deviceId, identity: eve.session!.identity },
    { deviceId: ben.deviceId, publicKey: ben.session!.device.publicKey },
  );
  service.shares.set(ben.deviceId, [{ ...falseShare, id: uuidv7() }]);
  await ben.sync();
  expect(ben.receive(message)).toBeNull();
  // Three steps in this order: Ben asks, Ana's sync answers with the real key, and Ben's next sync
  // fetches it.
  await ben.core.askForKeys();
  await ana.sync();
  await ben.sync();
  // Read from the table, because the message isn't received a second time: the sync itself must
  // have opened the stored one.
  const stored = ben.db.select().from(messages).where(eq(messages.id, message.id)).get();
  expect(stored).toMatchObject({ undecryptable: false, content: { type: "text", text: "hello" } });
});

// The first attachment loses its localUri and stays. The second goes entirely, as its blobId is a
// path. The preview loses its image because of the thumbBlobId but keeps its url.
test("what a peer sealed can't name files of this phone", async () => {
  const file = { blobId: uuidv7(), mime: "image/png", size: 1 };
  const attachments = [
    { ...file, localUri: "file:///x" },
    { ...file, blobId: "../../SQLite" },
  ];
  const preview = { url: "https://a.b", image: { ...file, thumbBlobId: "../x" } };
  const message = await ana.send(chat, { type: "image", attachments, preview });
  await ben.sync();
  expect(ben.receive(message)).toEqual({
    type: "image",
    attachments: [file],
    preview: { url: "https://a.b" },
  });
});

test("what a peer sealed is never nested deeper than the database can read", async () => {
  // JavaScript parses 2000 levels without trouble, so the depth has to be noticed before the
  // content is stored.
  const junk = JSON.parse("[".repeat(2000) + "]".repeat(2000));
  const message = await ana.send(chat, {
    ...{ type: "text", text: "hello", junk },
    attachments: [{ blobId: uuidv7(), junk }],
  });
  await ben.sync();
  // The unknown field is gone and so are the attachments, while the text beside them arrives
  // unharmed.
  expect(ben.receive(message)).toEqual(HELLO);
});
