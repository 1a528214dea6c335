/*
 * Checks that whatever is sealed, signed or certified opens only unharmed and only for what it was
 * made for. Each entry of a table gives a record, the values its receiver expects and a way to
 * open it, and the same two tests run over all entries, changing one expected value or one part of
 * the record at a time. Separate tests seal wrong contents properly, to reach the checks behind
 * the cryptography, and try the limits of how far a message key can be walked.
 */
import { describe, expect, test } from "vitest";
import { ItemKeyShare, SealedItem } from "../model/itemKeys";
import { BackupItem, SealedShare } from "../model/keys";
import {
  newItemKey,
  openItem,
  openItemKey,
  openPosition,
  receivedFrom,
  sealItem,
  sealItemKey,
} from "./itemKeys";
import { certifyDevice, isCertifiedDevice, openShare, sealShare } from "./keyShares";
import { openMomentContent, sealMomentContent } from "./momentContent";
import {
  agreementKeyPair,
  context,
  fromB64,
  fromUtf8,
  randomBytes,
  signingKeyPair,
  toB64,
  utf8,
} from "./primitives";
import { openBackup, sealBackup } from "./recovery";
import { signedBox } from "./sealedBox";
import { checkScanned, safetyNumber, securityQr } from "./securityCodes";
import {
  decryptMessage,
  encryptMessage,
  isEnvelope,
  newSenderKey,
  receivedFrom as receivedSenderKey,
  walkChain,
} from "./senderKeys";

/**
 * The ids differ in their last digit alone, so a check that compared less than the whole id would
 * mix them up.
 */
const [ANA, BEN, PHONE, TABLET, CHAT, OTHER] = Array.from(
  { length: 6 },
  (_, i) => `0190b0c0-0000-7000-8000-00000000000${i}`,
);

const identity = signingKeyPair();
const ownDevice = { deviceId: TABLET, agreement: agreementKeyPair() };
/**
 * The same tablet as `ownDevice`, but as a sender sees it: with the public key alone.
 */
const recipient = { userId: BEN, deviceId: TABLET, publicKey: ownDevice.agreement.publicKey };

const senderKey = newSenderKey();
const message = { conversationId: CHAT, messageId: OTHER, kind: "text", senderDeviceId: PHONE };
const sender = { conversationId: CHAT, userId: ANA, deviceId: PHONE, identity };

const itemKey = newItemKey();
const momentScope = { kind: "moment", id: OTHER, userId: ANA } as const;
const recoveryKey = randomBytes(32);
const codeSides = [ANA, BEN].map((userId) => ({ userId, identityKey: randomBytes(32) }));
const code = safetyNumber(codeSides[0], codeSides[1]);

interface Format {
  /** As it travels. */
  record: Record<string, unknown>;
  /** As a receiver reads it, with what it expects: each of `expected` is changed in turn. */
  open(record: Record<string, unknown>, expected: Record<string, string>): unknown;
  expected: Record<string, string>;
}

const formats: Record<string, Format> = {
  "message envelope": {
    record: { ...encryptMessage(senderKey, message, utf8("Hello")).envelope },
    expected: message,
    // The check of the shape comes first, as in a receiver: a part that is missing or of the wrong
    // type should end here or in decrypting, and either counts as refused.
    open(record, expected) {
      if (!isEnvelope(record)) throw new Error("No envelope");
      return decryptMessage(receivedSenderKey(senderKey), record, { ...message, ...expected });
    },
  },
  "sender-key share": {
    record: sealShare(senderKey, sender, recipient),
    expected: { deviceId: TABLET },
    open: (record, expected) =>
      openShare(SealedShare.parse(record), { ...ownDevice, ...expected }, identity.publicKey),
  },
  "sealed item": {
    record: sealItem(momentScope, itemKey, PHONE, utf8("Hello")),
    expected: momentScope,
    open: (record, expected) =>
      openItem({ ...momentScope, ...expected }, receivedFrom(itemKey), SealedItem.parse(record)),
  },
  "item-key share": {
    record: sealItemKey(momentScope, receivedFrom(itemKey), sender, recipient),
    expected: { ...momentScope, deviceId: TABLET },
    // The device belongs to the receiver and the rest to the item's scope, so the expected values
    // are split before they go to their two arguments.
    open: (record, { deviceId, ...scope }) =>
      openItemKey(
        { ...momentScope, ...scope },
        ItemKeyShare.parse(record),
        { ...ownDevice, deviceId },
        identity.publicKey,
      ),
  },
  "backup entry": {
    record: sealBackup(recoveryKey, "mark", "some-id", { s: 1 }),
    expected: { kind: "mark", id: "some-id" },
    open: (record, { kind, id }) => openBackup(recoveryKey, kind, id, BackupItem.parse(record)),
  },
  "device certificate": {
    record: { certificate: certifyDevice(identity, ANA, PHONE, recipient.publicKey) },
    expected: { userId: ANA, deviceId: PHONE, deviceKey: toB64(recipient.publicKey) },
    open({ certificate }, { userId, deviceId, deviceKey }) {
      const key = fromB64(deviceKey);
      // The check answers with a boolean, while the shared tests wait for an exception, so a
      // refusal is turned into one.
      if (!isCertifiedDevice(identity.publicKey, userId, deviceId, key, certificate as string)) {
        throw new Error("Not certified");
      }
    },
  },
  "security code": {
    record: { text: securityQr(code, ANA, BEN) },
    expected: { code, one: ANA, other: BEN },
    open({ text }, { code, one, other }) {
      if (checkScanned(text as string, code, one, other) !== "match") throw new Error("No match");
    },
  },
};

describe.each(Object.entries(formats))("a %s", (_name, { record, expected, open }) => {
  test("opens as it was sealed, and only for what it was sealed for", () => {
    // Must succeed first. Otherwise the refusals below could come from a record that opens for
    // nobody.
    open(record, expected);
    for (const [name, value] of Object.entries(expected)) {
      expect(
        () => open(record, { ...expected, [name]: changedText(value, value.length - 1) }),
        name,
      ).toThrow();
    }
  });

  test("is refused when any part was cut short, left out or changed by one bit", () => {
    for (const [name, value] of Object.entries(record)) {
      // What isn't text is taken for a number and raised by one, so a 1 becomes a 2. Undefined and
      // null stand for a part left out.
      const changes = typeof value === "string" ? damagedTexts(value) : [(value as number) + 1];
      for (const change of [undefined, null, ...changes]) {
        expect(() => open({ ...record, [name]: change }, expected), `${name}: ${change}`).toThrow();
      }
    }
  });
});

/** Changes each character to one that differs in one bit of its six, then cuts at each length. */
function* damagedTexts(text: string) {
  // A text of 4 characters gives 8 damaged ones: 4 with one character changed, then cuts of length
  // 0 to 3. The whole text is not among them.
  for (let at = 0; at < text.length; at++) yield changedText(text, at);
  for (let length = 0; length < text.length; length++) yield text.slice(0, length);
}

const BASE64URL = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";

/**
 * The position picks the bit: at 35, the end of a UUID, 35 % 6 is 5, so "0" (52) becomes 52 ^ 32 =
 * 20, which is "U". In 43 characters of base64url for 32 bytes, the last one has two spare bits
 * and position 42 flips one of them, so decoding must refuse spare bits that are set. A character
 * outside the alphabet becomes "A".
 */
function changedText(text: string, at: number) {
  const value = BASE64URL.indexOf(text[at]);
  const other = value < 0 ? "A" : BASE64URL[value ^ (1 << (at % 6))];
  return text.slice(0, at) + other + text.slice(at + 1);
}

test("what a sender sealed and signed well is still refused when it holds the wrong thing", () => {
  const shared = { cv: CHAT, sk: "key", it: 0, ck: toB64(randomBytes(32)), sp: toB64(randomBytes(32)) };
  const route = { su: ANA, sd: PHONE, to: TABLET };
  // Seals and signs any content under the purpose that `openShare` expects for this route, so that
  // nothing but the content can be at fault.
  const openSenderKey = (inner: unknown) => {
    const purpose = context("tolvex-share-v1", ANA, PHONE, TABLET);
    const sealed = signedBox(utf8(JSON.stringify(inner)), recipient.publicKey, purpose, identity);
    return openShare({ v: 1, ...route, ...sealed }, ownDevice, identity.publicKey);
  };
  // Shows that a share built by hand opens at all, which gives the refusals below their meaning.
  expect(openSenderKey(shared)).toMatchObject({ conversationId: CHAT, iteration: 0 });
  const wrongShares = [
    null,
    [],
    { ...shared, cv: 1 },
    { ...shared, sk: null },
    { ...shared, it: "0" },
    { ...shared, it: -1 },
    { ...shared, it: 0.5 },
    { ...shared, ck: toB64(randomBytes(31)) },
    { ...shared, sp: undefined },
  ];
  for (const inner of wrongShares) expect(() => openSenderKey(inner)).toThrow("Share is malformed");

  // The same for an item key, whose purpose also names the moment, its owner and the key. Of the
  // four contents below, one has a key of 16 bytes instead of 32 and one a good key with a number
  // as `sp`.
  const openKey = (inner: unknown) => {
    const purpose = context("tolvex-moment-key-v1", OTHER, ANA, itemKey.keyId, PHONE, TABLET);
    const sealed = signedBox(utf8(JSON.stringify(inner)), recipient.publicKey, purpose, identity);
    const share = { v: 1, ...route, sk: itemKey.keyId, ...sealed } as const;
    return openItemKey(momentScope, share, ownDevice, identity.publicKey);
  };
  for (const inner of [null, {}, { k: toB64(randomBytes(16)), sp: shared.sp }, { k: shared.ck, sp: 5 }]) {
    expect(() => openKey(inner)).toThrow("Key is malformed");
  }

  // A latitude ends at 90 degrees. The scope below matches the one used for opening, so the item
  // itself decrypts and the position is what gets refused.
  const position = { lat: 91, lng: 0, recordedAt: "2030-01-01T00:00:00.000Z" };
  const place = { kind: "location", id: CHAT, userId: ANA } as const;
  const sealedPlace = sealItem(place, itemKey, PHONE, utf8(JSON.stringify(position)));
  expect(() =>
    openPosition({ conversationId: CHAT, userId: ANA }, receivedFrom(itemKey), sealedPlace),
  ).toThrow("Not a position");

  const moment = { kind: "text", caption: "x".repeat(201) } as Parameters<typeof sealMomentContent>[3];
  const sealedMoment = sealMomentContent(itemKey, OTHER, { userId: ANA, deviceId: PHONE }, moment);
  expect(() => openMomentContent(receivedFrom(itemKey), OTHER, ANA, sealedMoment)).toThrow("Not a Moment");
});

test("a message opens up to 2,000 steps after the position held, never before it", () => {
  const start = { ...newSenderKey(), iteration: 5 };
  const openAt = (iteration: number) => {
    // The chain can't be walked backwards or by half a step. For such positions the starting key
    // does, because the position is refused before the key would matter.
    const isReachable = Number.isInteger(iteration) && iteration >= start.iteration;
    const chainKey = isReachable ? walkChain(start, iteration) : start.chainKey;
    const { envelope } = encryptMessage({ ...start, iteration, chainKey }, message, utf8("Hello"));
    return fromUtf8(decryptMessage(receivedSenderKey(start), envelope, message));
  };
  // The key is held at 5, so 2005 is exactly 2,000 steps away and 2006 is one too many.
  for (const iteration of [5, 6, 2005]) expect(openAt(iteration)).toBe("Hello");
  for (const iteration of [2006, 2006.5]) expect(() => openAt(iteration)).toThrow("Message is too far ahead");
  // 5.5 lies ahead of the start but on no step of the chain, and it ends in the same refusal as
  // the positions before it.
  for (const iteration of [4, -1, 5.5]) {
    expect(() => openAt(iteration)).toThrow("Message is from before this key was shared");
  }
  // Sealing one message moves the sender on by exactly one step, from 5 to 6, so no two messages
  // share a key.
  expect(encryptMessage(start, message, utf8("")).next.chainKey).toEqual(walkChain(start, 6));
});
