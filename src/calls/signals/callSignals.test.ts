/*
 * Runs the signals of a call against a made-up room, which is an event emitter with just the
 * engine and the local participant that the code touches. What goes out is collected as text in
 * sent, and what comes in is emitted as data from ben. The tests then read the store's state, the
 * listener's calls or the sent texts. Setting network.isDown makes each later publishing fail.
 */
import { EventEmitter } from "node:events";
import { type Room, RoomEvent } from "livekit-client";
import { expect, test, vi } from "vitest";
import { fromUtf8, utf8 } from "../../crypto/primitives";
import { createCallSignals } from "./callSignals";

const ben = { identity: "ben" };

function enterRoom(encryptedOnly = true) {
  const sent: string[] = [];
  const network = { isDown: false };
  const publishData = async (bytes: Uint8Array) => {
    if (network.isDown) throw new Error("no connection");
    sent.push(fromUtf8(bytes));
  };
  // Gives back the very bytes it got, so that their buffer is the one noted as opened.
  // createCallSignals puts its wrapper over this method, so hear has to look it up at each call.
  const engine = { e2eeManager: { handleEncryptedData: async (payload: Uint8Array) => ({ payload }) } };
  const localParticipant = { identity: "me", publishData };
  const room = Object.assign(new EventEmitter(), { engine, localParticipant });
  const signals = createCallSignals(room as unknown as Room, encryptedOnly);
  const hear = async (message: unknown, { comesSealed = true, topic = "tolvex.call" } = {}) => {
    const bytes = utf8(JSON.stringify(message));
    if (comesSealed) await engine.e2eeManager.handleEncryptedData(bytes);
    room.emit(RoomEvent.DataReceived, bytes, ben, 0, topic);
  };
  return { room, signals, sent, network, hear, state: signals.store.getState };
}

test("reactions and hands of others show; what is malformed or unsealed doesn't", async () => {
  const { hear, state, room, signals } = enterRoom();
  const raised = vi.fn();
  signals.onRaised(raised);
  await hear({ t: "react", emoji: "🎉" });
  // Only the first and the fourth turn a lowered hand into a raised one, hence two calls of raised
  // for four messages that say up.
  for (const up of [true, true, false, true, true]) await hear({ t: "hand", up });
  await hear({ t: "react", emoji: "x".repeat(17) });
  await hear({ t: "react", emoji: "😮" }, { comesSealed: false });
  await hear({ t: "react", emoji: "😮" }, { topic: "another topic" });
  await hear({ t: "hand", up: "false" });
  await hear("no signal");
  expect(state().floaters).toMatchObject([{ emoji: "🎉", from: "ben" }]);
  expect([...state().hands]).toEqual(["ben"]);
  expect(raised.mock.calls).toEqual([["ben"], ["ben"]]); // not for each newcomer who is told

  room.emit(RoomEvent.ParticipantDisconnected, ben);
  expect(state().hands.size).toBe(0);
});

test("at most twelve reactions float at a time", () => {
  vi.useFakeTimers();
  const { signals, state } = enterRoom();
  // Before adding one, the store keeps the newest eleven, so the thirteenth pushes out id 1.
  for (let count = 0; count < 13; count++) signals.react("👍");
  expect(state().floaters.map(({ id }) => id)).toEqual([2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13]);
  // All were started at the same moment of the fake clock, so one step of 2800 ms ends them
  // together.
  vi.advanceTimersByTime(2800);
  expect(state().floaters).toEqual([]);
  vi.useRealTimers();
});

test("newcomers learn of a raised hand, and everybody of one that was lowered without a connection", async () => {
  const { room, signals, sent, network } = enterRoom();
  const [up, down] = ['{"t":"hand","up":true}', '{"t":"hand","up":false}'];
  signals.toggleHand();
  room.emit(RoomEvent.ParticipantActive, ben);
  await vi.waitFor(() => expect(sent).toEqual([up, up]));

  network.isDown = true;
  signals.toggleHand();
  await Promise.resolve();
  network.isDown = false;
  // The hand is down by now, but the last message that got through said up, and that is why the
  // lowering is told here.
  room.emit(RoomEvent.Reconnected);
  await vi.waitFor(() => expect(sent).toEqual([up, up, down]));
});
