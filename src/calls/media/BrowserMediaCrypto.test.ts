/*
 * Tests the browser's encryption with a bare event emitter as the room and a worker that does
 * nothing by itself, so each test decides what the library reports and when.
 */
import { EventEmitter } from "node:events";
import { type Room, RoomEvent } from "livekit-client";
import { beforeEach, expect, test, vi } from "vitest";
import { BrowserMediaCrypto } from "./BrowserMediaCrypto";

let worker: EventTarget;
let crypto: BrowserMediaCrypto;
const me = { identity: "me" };
/**
 * `me` is the very object that the events carry, because own events are recognised by identity,
 * not by name.
 */
const room = Object.assign(new EventEmitter(), { localParticipant: me });

beforeEach(() => {
  // Needed before the constructor runs, which resolves the worker's address against the page.
  vi.stubGlobal("window", { location: { href: "https://tolvex.example/" } });
  vi.stubGlobal(
    "Worker",
    class extends EventTarget {
      constructor() {
        super();
        worker = this;
      }
    },
  );
  // All tests share the room, so listeners of the crypto before must go.
  room.removeAllListeners();
  crypto = new BrowserMediaCrypto();
  crypto.bind(room as unknown as Room);
});

test("no key counts before the worker seals: messages would leave as they are", async () => {
  let isInstalled = false;
  const installing = crypto.setKey(new Uint8Array(32), 3).then(() => {
    isInstalled = true;
  });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(isInstalled).toBe(false);
  room.emit(RoomEvent.ParticipantEncryptionStatusChanged, true, me);
  await installing;
});

test("only what goes wrong here ends the call", () => {
  room.emit(RoomEvent.EncryptionError, new Error("MissingKey"), { identity: "ben" });
  room.emit(RoomEvent.EncryptionError, new Error("MissingKey"), undefined); // from somebody who has just left
  expect(crypto.failure).toBeNull();
  // A plain event has no `error`, so this also covers the error made in its place.
  worker.dispatchEvent(new Event("error")); // it could not be loaded
  expect(crypto.failure).toBeInstanceOf(Error);
});
