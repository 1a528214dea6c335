/*
 * Checks that starting and stopping may overlap, with the joined chat in the store changing while
 * a start is still under way.
 */
import { expect, test } from "vitest";
import { callPhone } from "../../platform/callNotices.node";
import { useCallStore } from "../callStore";
import { startOngoingCall, stopOngoingCall } from "./ongoingCall";

const { setJoined } = useCallStore.getState();

test("who hangs up at once leaves nothing running, and who calls again keeps that call", async () => {
  setJoined("chat");
  const starting = startOngoingCall();
  // The start is still pending here, so leaving and stopping overtake it.
  setJoined(null);
  await stopOngoingCall();
  await starting;
  expect(callPhone.isKeptRunning).toBe(false);

  setJoined("chat");
  const first = startOngoingCall();
  setJoined("other");
  await Promise.all([first, startOngoingCall()]);
  expect(callPhone.isKeptRunning).toBe(true);
});
