/*
 * Runs `CallMediaCrypto` against a real `Room`, with events sent by hand where the library would
 * send them. The cryptors are plain records of the slots they were given and whether they were
 * disposed of. Each test sets how the phone behaves, publishes or subscribes, lets pending
 * promises run with `settled`, and then looks at `covers`, `failure` and the records.
 */
import { type LocalTrack, ParticipantEvent, type RemoteTrack, Room, RoomEvent } from "livekit-client";
import { beforeEach, expect, test, vi } from "vitest";
import type { FrameCryptor } from "../../platform/frameCryptorContract";
import { CallMediaCrypto } from "./CallMediaCrypto";

// The library's own room, on a phone whose native half is a stand-in.

/** What the phone does with the next cryptor. */
let phone: { isBroken: boolean; turnsOn: () => Promise<boolean> };
let cryptors: { slots: number[]; isGone: boolean }[];
let crypto: CallMediaCrypto;
let room: Room;

beforeEach(() => {
  phone = { isBroken: false, turnsOn: async () => true };
  cryptors = [];
  // Makes cryptors for senders and receivers alike. `phone` is read at that moment, so a test can
  // change it until the track is there.
  const make = (): FrameCryptor => {
    if (phone.isBroken) throw new Error("No such sender");
    const made = { slots: [] as number[], isGone: false };
    cryptors.push(made);
    return {
      setKeyIndex: async (slot) => made.slots.push(slot),
      setEnabled: phone.turnsOn,
      async dispose() {
        made.isGone = true;
      },
    };
  };
  // The packet comes back as it was, with the slot it was sealed for, and nothing can be opened.
  const packets = {
    encrypt: async (_: string, keyIndex: number, payload: Uint8Array) => ({ payload, iv: payload, keyIndex }),
    decrypt: async () => null,
    dispose: async () => {},
  };
  crypto = new CallMediaCrypto({
    createRing: () => ({
      ...{ setKey: async () => {}, forSender: make, forReceiver: make, dispose: async () => {} },
      forPackets: async () => packets,
    }),
  });
  room = new Room({ encryption: crypto.encryption() });
});

async function connect() {
  await room.setE2EEEnabled(true);
  room.localParticipant.identity = "me";
  room.emit(RoomEvent.SignalConnected);
}

/** As the library does it, for a track that nobody hears yet. */
function publish(track = {} as LocalTrack, sender = { replaceTrack: vi.fn(async () => {}) }) {
  room.localParticipant.emit(ParticipantEvent.LocalSenderCreated, sender as never, track as never);
  room.localParticipant.trackPublications.set("own", { isEncrypted: true, track } as never);
  return { track, sender };
}

function unpublish(track: LocalTrack) {
  room.localParticipant.trackPublications.delete("own");
  room.localParticipant.emit(ParticipantEvent.LocalTrackUnpublished, { track } as never);
}

function subscribe(isEncrypted: boolean) {
  const publication = { isEncrypted, trackSid: "T1", track: {} };
  const ben = { identity: "ben", trackPublications: new Map([["T1", publication]]) };
  room.remoteParticipants.set("ben", ben as never);
  room.emit(RoomEvent.TrackSubscribed, { receiver: {} } as RemoteTrack, publication as never, ben as never);
}

/**
 * A timer runs only after all promises that are ready, so whole chains of them are done by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test("a call is covered once each track has its cryptor", async () => {
  await connect();
  publish();
  // Turning the cryptor on takes a promise, so right after publishing the track doesn't count yet.
  expect(crypto.covers(room)).toBe(false);
  await settled();
  expect(crypto.covers(room)).toBe(true);
  subscribe(true);
  // Two cryptors, one for each direction. The received track counts without waiting.
  expect([crypto.covers(room), crypto.plainFrom(room), cryptors.length]).toEqual([true, null, 2]);
});

test.each([
  ["encryption is off", null, "Encryption was off when a track went out"],
  ["none can be made", { isBroken: true }, "No such sender"],
  ["it doesn't turn on", { turnsOn: async () => false }, "The frame cryptor did not turn on"],
])("nothing of a track goes out when %s", async (_, fault, reason) => {
  // The first case has no fault and never connects, so the room's encryption stays off.
  // `Object.assign` with null then changes nothing.
  if (fault) await connect();
  Object.assign(phone, fault);
  const { sender } = publish();
  await settled();
  // Taking the track from its sender is what keeps anything from going out, whatever the reason.
  expect(sender.replaceTrack).toHaveBeenCalledWith(null);
  expect([crypto.failure?.message, crypto.covers(room)]).toEqual([reason, false]);
});

test("a camera that is switched off again at once ends no call", async () => {
  await connect();
  const { promise, reject } = Promise.withResolvers<boolean>();
  phone.turnsOn = () => promise;
  const { track } = publish();
  // Lets the cryptor be made, so that it is still turning on when the track goes away.
  await settled();
  unpublish(track);
  // Fails only after the track is unpublished, when it must no longer count as a failure of the
  // call.
  reject(new Error("The cryptor is gone"));
  await settled();
  expect([crypto.failure, cryptors[0].isGone, crypto.covers(room)]).toEqual([null, true, true]);
});

test("who sends something readable is named", async () => {
  await connect();
  subscribe(false);
  // No cryptor is made for a track that comes in plain: the list stays empty.
  expect([crypto.covers(room), crypto.plainFrom(room), cryptors]).toEqual([false, "ben", []]);
});

test("all cryptors follow to the next key", async () => {
  // Chosen before there is any cryptor. Those made later start with slot 3, and the second switch
  // reaches both, hence 3 and 4 for each.
  crypto.switchTo(3);
  await connect();
  publish();
  subscribe(true);
  await settled();
  crypto.switchTo(4);
  expect(cryptors.map(({ slots }) => slots)).toEqual([
    [3, 4],
    [3, 4],
  ]);
});

test("messages are sealed with the same key, or not sent", async () => {
  const other = new CallMediaCrypto({ createRing: () => ({}) as never });
  // Never connected, so there is nothing to seal with, and the message is refused, not sent in
  // plain.
  await expect(other.encryptData(Uint8Array.of(1))).rejects.toThrow("Not in a call");
  await connect();
  crypto.switchTo(5);
  expect(await crypto.encryptData(Uint8Array.of(1))).toMatchObject({ keyIndex: 5 });
  // The ring answers null for what it can't open, and that has to come out as an error, not as an
  // empty message.
  await expect(crypto.handleEncryptedData(Uint8Array.of(1), Uint8Array.of(1), "ben", 5)).rejects.toThrow();
});
