import { afterEach, beforeEach, expect, test } from "vitest";
import { setAppPhase } from "../platform/appState.node";
import { followApp } from "./backgroundPolicy";
import type { CallsInConnection } from "./connectionParts";

let isOpen: boolean;
let stopFollowing: () => void;
let callsChanged: () => void;
const call = { isJoined: false, rings: false };

beforeEach(() => {
  isOpen = true;
  Object.assign(call, { isJoined: false, rings: false });
  const become = (open: boolean) => {
    isOpen = open;
  };
  const transport = {
    get state() {
      return isOpen ? ("open" as const) : ("closed" as const);
    },
    connect: () => become(true),
    reconnectNow: () => become(true),
    close: () => become(false),
  };
  const calls: CallsInConnection = {
    isJoined: () => call.isJoined,
    ringsFor: () => call.rings,
    onChange: (listener) => {
      callsChanged = listener;
      return () => {};
    },
    reset: () => {},
  };
  const engine = { meId: "me", setPresence: () => {}, sweepExpired: () => 0 };
  stopFollowing = followApp(engine, transport, calls);
});

afterEach(() => {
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

test("a ring holds it open until it ends, answered or not", () => {
  callIs({ rings: true });
  setAppPhase("background");
  expect(isOpen).toBe(true);
  expect(callIs({ rings: false, isJoined: true })).toBe(true);
  expect(callIs({ isJoined: false })).toBe(false);
});

test("a joined call holds it open until the app was back", () => {
  callIs({ isJoined: true });
  setAppPhase("background");
  expect(callIs({ isJoined: false })).toBe(true);
  setAppPhase("active");
  setAppPhase("background");
  expect(isOpen).toBe(false);
});
