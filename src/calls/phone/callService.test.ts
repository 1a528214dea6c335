import { expect, test } from "vitest";
import { callPhone } from "../../platform/callNotices.node";
import { useCallStore } from "../callStore";
import { startCallService, stopCallService } from "./callService";

const { setJoined } = useCallStore.getState();

test("who hangs up at once leaves nothing running, and who calls again keeps that call", async () => {
  setJoined("chat");
  const starting = startCallService();
  setJoined(null);
  await stopCallService();
  await starting;
  expect(callPhone.isKeptRunning).toBe(false);

  setJoined("chat");
  const first = startCallService();
  setJoined("other");
  await Promise.all([first, startCallService()]);
  expect(callPhone.isKeptRunning).toBe(true);
});
