import { afterEach, beforeEach, expect, test } from "vitest";
import type { ServerFrame } from "../model/serverFrames";
import { setAppPhase } from "../platform/appState.node";
import { tellNetwork } from "../platform/network.node";
import { BackgroundPolicy } from "./backgroundPolicy";
import { TestClock } from "./testing/TestClock";

let clock: TestClock;
let isOpen: boolean;
/** What was just done has reached the service. */
let delivered: (() => void) | null;
let openings: number;
let retries: number;
let stopFollowing: () => void;
let callsChanged: () => void;
let frameCame: () => void;
const call = { isJoined: false, rings: false };

beforeEach(() => {
  clock = new TestClock();
  isOpen = true;
  openings = 0;
  retries = 0;
  // With null nothing is on its way: `onceDelivered` runs its callback at once, so going away
  // closes the socket within the same call.
  delivered = null;
  Object.assign(call, { isJoined: false, rings: false });
  const open = () => {
    // Connecting while open doesn't count, as `comeBack` calls `connect` each time.
    if (!isOpen) openings++;
    isOpen = true;
  };
  const transport = {
    get state() {
      return isOpen ? ("open" as const) : ("closed" as const);
    },
    connect: open,
    reconnectNow: open,
    onFrame(listener: (frame: ServerFrame) => void) {
      frameCame = () => listener({ type: "sync.done" });
      return () => {};
    },
    close() {
      isOpen = false;
    },
  };
  const calls = {
    isJoined: () => call.isJoined,
    ringsFor: () => call.rings,
    onChange: (listener: () => void) => {
      callsChanged = listener;
      return () => {};
    },
    reset() {},
  };
  const onceDelivered = (run: () => void) => {
    // The policy's callback takes the place of the test's empty function, so calling `delivered()`
    // later reports the delivery to the policy.
    if (delivered) delivered = run;
    else run();
  };
  const retryNow = () => void retries++;
  const engine = { meId: "me", setPresence() {}, sweepExpired: () => 0, onceDelivered, retryNow };
  stopFollowing = new BackgroundPolicy({ engine, transport, calls, clock }).follow();
});

afterEach(() => {
  // Stopped first, so that the return to "active" doesn't set off `comeBack`.
  stopFollowing();
  setAppPhase("active");
});

function callIs(next: Partial<typeof call>) {
  Object.assign(call, next);
  callsChanged();
  return isOpen;
}

test("the socket closes when the app goes away and opens when it is back", () => {
  setAppPhase("inactive");
  expect(isOpen).toBe(true);
  setAppPhase("background");
  expect(isOpen).toBe(false);
  setAppPhase("active");
  expect(isOpen).toBe(true);
});

test("what was just sent still leaves, for ten seconds at most", async () => {
  delivered = () => {};
  setAppPhase("background");
  await clock.advance(9999);
  expect(isOpen).toBe(true);
  delivered();
  expect(isOpen).toBe(false);

  // `delivered` still holds the earlier callback, so this second departure waits too, and only the
  // ten seconds end it.
  setAppPhase("active");
  setAppPhase("background");
  await clock.advance(10_000);
  expect(isOpen).toBe(false);
});

test("where no timer runs in the background, the next frame after that time ends it", () => {
  delivered = () => {};
  setAppPhase("background");
  frameCame();
  expect(isOpen).toBe(true);
  clock.putBack(-10_000);
  frameCame();
  expect(isOpen).toBe(false);
});

test("coming back in time keeps the socket; later it is a new one, even if no timer ran meanwhile", async () => {
  delivered = () => {};
  setAppPhase("background");
  setAppPhase("active");
  // A late answer to a departure that was called off: `leaving` is null by now, so the callback
  // does nothing.
  delivered();
  await clock.advance(60_000);
  expect([isOpen, openings]).toEqual([true, 0]);

  setAppPhase("background");
  // A negative step moves the time ahead, to exactly `until`, so `comeBack` closes the socket
  // before it connects.
  clock.putBack(-10_000);
  setAppPhase("active");
  expect([isOpen, openings]).toEqual([true, 1]);
});

test("a ring holds it open until it ends, answered or not", () => {
  callIs({ rings: true });
  setAppPhase("background");
  expect(isOpen).toBe(true);
  // Answering keeps the hold, as the policy ignores changes while the call is joined.
  expect(callIs({ rings: false, isJoined: true })).toBe(true);
  expect(callIs({ isJoined: false })).toBe(false);
});

test("a joined call holds it open until the app was back", () => {
  callIs({ isJoined: true });
  setAppPhase("background");
  // Joined before the app went away, the call set no hold for a ring, so its end closes nothing.
  expect(callIs({ isJoined: false })).toBe(true);
  setAppPhase("active");
  setAppPhase("background");
  expect(isOpen).toBe(false);
});

test("what a lost connection has kept here is tried as the app goes away, and when the network is back", () => {
  isOpen = false;
  setAppPhase("background");
  expect(retries).toBe(1);
  tellNetwork(false);
  expect(retries).toBe(1);
  // In the background the network's return only retries what waits; a socket is opened for it only
  // while the app is active.
  tellNetwork(true);
  expect([retries, openings]).toEqual([2, 0]);
});
