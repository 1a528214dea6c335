import { afterEach, expect, test, vi } from "vitest";
import { useE2eeStore } from "../crypto/e2eeStore";
import type { CallState } from "../model/callState";
import * as engineInUse from "../sync/engineInUse";
import { useAskStore } from "../ui/ask";
import { joinCall } from "./callActions";
import { useCallStore } from "./callStore";

const call: CallState = {
  ...{ conversationId: "chat", callId: "call", kind: "voice", state: "ringing", answeredAt: null },
  ...{ startedBy: "ana", startedAt: new Date().toISOString(), participants: ["ana"], ringing: ["me"] },
  e2ee: { on: true, waitingFor: [] },
};

afterEach(() => {
  useCallStore.getState().reset();
  useE2eeStore.getState().reset();
});

test("a phone that has no keys yet leaves an encrypted call to the person's other phones", async () => {
  const engine = { joinCall: vi.fn(async () => {}) };
  vi.spyOn(engineInUse, "getEngine").mockReturnValue(engine as never);
  useCallStore.getState().apply(call);

  useE2eeStore.getState().setStatus("restore");
  void joinCall("chat"); // until the person has read why
  await vi.waitFor(() => expect(useAskStore.getState().asked).toHaveLength(1));
  expect(engine.joinCall).not.toHaveBeenCalled();

  useE2eeStore.getState().setStatus("ready");
  await joinCall("chat");
  expect(engine.joinCall).toHaveBeenCalledWith("chat");
});
