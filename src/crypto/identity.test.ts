/*
 * Checks what a phone makes of other people's identity keys: how a key is pinned, compared and
 * replaced, and what a change does to notices and to the sealing of item keys. Most tests call
 * `pinIdentity` with a row of keys, as if the service had shown them one after the other, and then
 * read the result through `identityOf` and `changeToNotice`. The later ones use real key pairs
 * from `sessionFrom`. They share one in-memory database, which is made anew before each test.
 */
import { eq } from "drizzle-orm";
import { beforeEach, expect, test, vi } from "vitest";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { conversationMembers } from "../db/schema/chats";
import { api } from "../foundation/endpoints";
import type { MemberKeysView } from "../model/keys";
import {
  acceptChange,
  changeToNotice,
  identityOf,
  markNoticed,
  refreshIdentity,
  setVerified,
  verifiedChange,
  verifiedChangesIn,
} from "./identity";
import { noteUse, pinIdentity } from "./identityPins";
import { devicesToSeal, openKeyShare } from "./itemKeyExchange";
import { newItemKey, receivedFrom, sealItemKey } from "./itemKeys";
import { certifyDevice } from "./keyShares";
import { randomBytes, toB64 } from "./primitives";
import { checkScanned, safetyNumber, safetyNumberSoon, securityQr } from "./securityCodes";
import { sessionFrom, setSession } from "./session";

let db: AppDatabase;

beforeEach(() => {
  // The outer parentheses are needed: a line that starts with a brace would be read as a block.
  ({ db } = openDatabase(":memory:"));
  // Vitest runs the returned function after each test, so a fake clock doesn't leak into the next
  // one, even when a test fails.
  return () => vi.useRealTimers();
});

test("a verified contact whose key changes is held back until the person decides", () => {
  vi.useFakeTimers({ now: 1000 });
  pinIdentity(db, "ben", "first");
  // The person was shown another key than the pinned one, so the comparison proves nothing and
  // nothing is stored.
  expect(setVerified(db, "ben", true, "another")).toBe(false);
  expect(identityOf(db, "ben")?.verifiedAt).toBeNull();
  expect(setVerified(db, "ben", true, "first")).toBe(true);
  expect(verifiedChange(db, "ben")).toBe(false);

  vi.setSystemTime(2000);
  // Pinning clears `verifiedAt` but leaves the note of the compared key. `verifiedChange` sees
  // "first" there against the pinned "second".
  pinIdentity(db, "ben", "second");
  expect(verifiedChange(db, "ben")).toBe(true);
  expect(changeToNotice(identityOf(db, "ben"))).toBe(true);
  // Noticing ends the notice only: `noticedAt` and `changedAt` are both 2000 now, and a change is
  // told only where the first is smaller. The hold rests on the noted key and stays.
  markNoticed(db, "ben");
  expect(changeToNotice(identityOf(db, "ben"))).toBe(false);
  expect(verifiedChange(db, "ben")).toBe(true);

  acceptChange(db, "ben");
  expect(verifiedChange(db, "ben")).toBe(false);
  expect(identityOf(db, "ben")?.verifiedAt).toBeNull();
});

// The number is the round in which keys signed under "second" are taken in. In round 1 that comes
// before the compared key returns, in round 3 just after it was pinned again and had counted as
// verified.
test.each([
  ["counts as compared", null, true],
  ["doesn't where the service has spoken with another one", 1, false],
  ["doesn't any more where it does so late", 3, false],
])("a compared key that is back %s", (_, usedAfter, isVerified) => {
  for (const [index, key] of ["compared", "second", "third", "compared"].entries()) {
    pinIdentity(db, "ben", key);
    if (index === 0) setVerified(db, "ben", true);
    noteUse(db, "ben", index === usedAfter ? "second" : "compared");
  }
  const identity = identityOf(db, "ben");
  // The two are opposites here: a verified identity has nothing to notice, while one that lost its
  // mark must be told.
  expect([identity?.verifiedAt !== null, changeToNotice(identity)]).toEqual([isVerified, !isVerified]);

  // Verifying again deletes the note of the uncompared use, so the next way there and back counts
  // as compared in all three cases.
  setVerified(db, "ben", true);
  for (const key of ["second", "compared"]) pinIdentity(db, "ben", key);
  expect(identityOf(db, "ben")?.verifiedAt).not.toBeNull();
});

test("a chat names the members whose verified key changed, but nobody who left", () => {
  const members = ["me", "dora", "ben", "gone", "unverified"];
  db.insert(conversationMembers)
    .values(members.map((userId) => ({ conversationId: "chat", userId, joinedAt: 0 })))
    .run();
  db.update(conversationMembers).set({ leftAt: 5 }).where(eq(conversationMembers.userId, "gone")).run();
  // "me" and "gone" get a verified change as well, so only the filters for the own id and for
  // `leftAt` can keep them out. "unverified" has no noted key to differ from.
  for (const userId of members) {
    pinIdentity(db, userId, "first");
    if (userId !== "unverified") setVerified(db, userId, true);
    pinIdentity(db, userId, "second");
  }
  // Sorted by user id, although dora was added before ben.
  expect(verifiedChangesIn(db, "chat", "me")).toEqual(["ben", "dora"]);
});

test("a change is told although the last one was noticed while the phone's clock was ahead", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  // The second key is noticed 24 hours ahead, and the third then changes at an earlier time than
  // that. It is told only because pinning a new key sets `noticedAt` back to null.
  for (const [key, hoursAhead] of [
    ["first", 0],
    ["second", 24],
    ["third", 0],
  ] as const) {
    const now = Date.now();
    vi.setSystemTime(now + hoursAhead * 3_600_000);
    pinIdentity(db, "ben", key);
    expect(changeToNotice(identityOf(db, "ben"))).toBe(key !== "first");
    markNoticed(db, "ben");
    // Puts the clock back, or the next round would count its hours from the time ahead.
    vi.setSystemTime(now);
  }
  vi.useRealTimers();
});

test("an identity key that arrives after a sign-out is not kept", async () => {
  const newSession = (userId: string) =>
    sessionFrom(userId, `${userId}-phone`, randomBytes(32), randomBytes(32), randomBytes(16));
  const [ana, ben] = [newSession("ana"), newSession("ben")];
  const scope = { kind: "moment", id: "moment", userId: "ben" } as const;
  const device = { userId: "ana", deviceId: "ana-phone", publicKey: ana.device.publicKey };
  const share = sealItemKey(scope, receivedFrom(newItemKey()), ben, device);
  // The sign-out falls between the request and its answer. The answer holds ben's real key, so
  // nothing but the changed session can stop it from being pinned.
  vi.spyOn(api.keys, "user").mockImplementation(async (userId) => {
    setSession(null);
    return { userId, identityKey: toB64(ben.identity.publicKey) };
  });

  setSession(ana);
  await refreshIdentity(db, "ben");
  expect(identityOf(db, "ben")).toBeNull();
  // The mock has signed ana out, so she must be signed in again to reach the same moment in
  // `openKeyShare`.
  setSession(ana);
  await expect(openKeyShare(db, ana, scope, share)).rejects.toThrow();
  expect(identityOf(db, "ben")).toBeNull();
});

test("both people see the same code, and a scan tells what is wrong", async () => {
  const ana = { userId: "ana", identityKey: new Uint8Array(32).fill(1) };
  const ben = { userId: "ben", identityKey: new Uint8Array(32).fill(2) };
  const code = await safetyNumberSoon(ana, ben);
  expect(code).toMatch(/^(\d{5} ){11}\d{5}$/);
  // The order of the two people must not matter, as each phone puts its own user first.
  expect(safetyNumber(ben, ana)).toBe(code);
  expect(safetyNumber(ana, { ...ben, identityKey: new Uint8Array(32) })).not.toBe(code);

  // Made as on ben's phone, with his id first; ana's phone checks it with hers first.
  const scanned = securityQr(code, "ben", "ana");
  expect(checkScanned(scanned, code, "ana", "ben")).toBe("match");
  expect(checkScanned(scanned, code.replaceAll("1", "2"), "ana", "ben")).toBe("mismatch");
  expect(checkScanned(scanned, code, "ana", "dora")).toBe("other-people");
  // Nothing at all, a part too many, an id left empty and a code one digit short.
  for (const text of ["", `${scanned}:dora`, scanned.replace("ana", ""), scanned.replace(/\d:ana/, ":ana")]) {
    expect(checkScanned(text, code, "ana", "ben"), text).toBe("not-a-code");
  }
});

test("an item's key goes to certified devices only, and opens with a changed identity key", async () => {
  const newSession = (userId: string, deviceId: string, identitySecret = randomBytes(32)) =>
    sessionFrom(userId, deviceId, identitySecret, randomBytes(32), randomBytes(16));
  const ana = newSession("ana", "ana-phone");
  // A second device of the same account: it shares ana's identity secret but has a device key of
  // its own.
  const anaTablet = newSession("ana", "ana-tablet", ana.identity.secretKey);
  const ben = newSession("ben", "ben-phone");
  const dora = newSession("dora", "dora-phone");

  const keysOf = (...sessions: (typeof ana)[]): MemberKeysView => ({
    userId: sessions[0].userId,
    identityKey: toB64(sessions[0].identity.publicKey),
    devices: sessions.map(({ identity, userId, deviceId, device }) => ({
      deviceId,
      publicKey: toB64(device.publicKey),
      signature: certifyDevice(identity, userId, deviceId, device.publicKey),
    })),
  });
  // Its certificate is signed with a random identity, while `keysOf` publishes it under ben's, so
  // the signature doesn't fit.
  const foreignDevice = newSession("ben", "added-by-the-service");
  pinIdentity(db, "dora", "verified before");
  setVerified(db, "dora", true);

  const members = [keysOf(ana, anaTablet), keysOf(ben, foreignDevice), keysOf(dora)];
  const devices = devicesToSeal(db, ana, members);
  // Left out are ana's phone, which does the sealing, the device with the foreign certificate, and
  // dora, whose verified key has changed.
  expect(devices.map((device) => device.deviceId)).toEqual(["ana-tablet", "ben-phone"]);

  const bensDatabase = openDatabase(":memory:").db;
  const scope = { kind: "moment", id: "moment", userId: "ana" } as const;
  const key = receivedFrom(newItemKey());
  const share = sealItemKey(scope, key, ana, devices[1]);
  // Ben's phone knows a wrong key for ana, so the pinned one fails and the key given as the
  // service's decides.
  pinIdentity(bensDatabase, "ana", toB64(dora.identity.publicKey));
  await expect(openKeyShare(bensDatabase, ben, scope, share, "AAAA")).rejects.toThrow(
    "Not signed by its maker",
  );
  const anasKey = toB64(ana.identity.publicKey);
  expect(await openKeyShare(bensDatabase, ben, scope, share, anasKey)).toEqual(key);
  // The key that opened the share has replaced the pinned one, and ben gets to see that.
  expect(changeToNotice(identityOf(bensDatabase, "ana"))).toBe(true);
});
