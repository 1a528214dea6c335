import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { CallState } from "../../model/callState";
import type { CallScreen } from "../../platform/callScreenContract";
import { type NativeCallActions, NativeCalls } from "./NativeCalls";
import { ringUntil } from "./ringUntil";

const NOW = Date.UTC(2027, 0, 1, 12);
const at = (seconds: number) => new Date(NOW + seconds * 1000).toISOString();
const ring = { callId: "C1", ringId: "R1", conversationId: "chat", kind: "voice" as const };
const who = { callerName: "Ana", conversationName: null };

let done: string[] = [];
let isAllowed = true;
let actions: { [Name in keyof NativeCallActions]: ReturnType<typeof vi.fn> };
let calls: NativeCalls;

beforeEach(async () => {
  vi.useFakeTimers({ now: NOW });
  done = [];
  isAllowed = true;
  const note =
    (name: string) =>
    (...values: unknown[]) =>
      void done.push([name, ...values].join(" "));
  const screen = {
    ...{ exists: async () => true, isReady: async () => isAllowed, askPermissions: async () => true },
    ...{ register() {}, openSettings() {} },
    ...{ showIncoming: note("show"), answer: note("answer"), setActive: note("active") },
    ...{ unmute: note("unmute"), end: note("end"), reportEnd: note("over"), bringToFront() {} },
  } satisfies CallScreen;
  actions = { joinCall: vi.fn(), declineCall: vi.fn(), hangUp: vi.fn(), setMuted: vi.fn() };
  for (const action of Object.values(actions)) action.mockResolvedValue(undefined);
  calls = new NativeCalls(screen, "Tolvex", actions as unknown as NativeCallActions);
  await calls.setup();
});
afterEach(() => vi.useRealTimers());

test("one ring shows once, and not again when it is over", () => {
  calls.reportIncoming({ ...ring, ...who, conversationName: "Friends" }, at(0));
  calls.reportIncoming({ ...ring, ...who, ringId: "r1" }, at(0));
  expect(done).toEqual(["show R1 Tolvex voice call Ana · Friends false"]);
  calls.reportEnded("c1", "local");
  calls.onEnd("r1"); // the phone's echo
  calls.reportIncoming({ ...ring, ...who }, at(0));
  expect([done.length, done.at(-1), actions.declineCall.mock.calls]).toEqual([2, "end R1", []]);
  vi.advanceTimersByTime(5000);
  calls.reportIncoming({ ...ring, ...who, ringId: "R2" }, at(5));
  expect(done.at(-1)).toMatch("show R2");
});

test("once it is switched off in the phone's settings, calls ring elsewhere", async () => {
  isAllowed = false;
  expect(await calls.setup()).toBe(false);
});

test("no phone rings for ever", () => {
  calls.reportIncoming({ ...ring, ...who, callId: "C2", ringId: "R2" }, at(-3));
  vi.advanceTimersByTime(42_000);
  expect(done.at(-1)).toBe("over R2 unanswered");
  expect(calls.isShowing("C2")).toBe(false);
});

test("whoever answers here stays in the call when it stops ringing elsewhere", () => {
  calls.reportIncoming({ ...ring, ...who });
  calls.onAnswer("R1");
  calls.reportRingOver("C1", "answeredElsewhere");
  expect(calls.isShowing("C1")).toBe(true);
});

test("who answers behind the locked screen gets into the call later, unless it is over by then", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  actions.joinCall.mockReturnValue(promise);
  calls.reportIncoming({ ...ring, ...who });
  const quiet = vi.fn();
  void calls.whenQuiet("C1").then(quiet);
  calls.onAnswer("R1");
  await vi.advanceTimersByTimeAsync(5000);
  expect(quiet).not.toHaveBeenCalled();
  calls.reportRingOver("C1", "unanswered");
  expect(done.at(-1)).toBe("over R1 unanswered");
  const [, , , isWanted] = actions.joinCall.mock.lastCall!;
  expect(isWanted()).toBe(false);
  resolve();
  await vi.advanceTimersByTimeAsync(0);
  expect(quiet).toHaveBeenCalled();
});

test("whoever ends what they have answered can answer when it rings again, while the app still starts", async () => {
  const { promise, reject } = Promise.withResolvers<void>();
  actions.joinCall.mockReturnValueOnce(promise).mockReturnValueOnce(new Promise(() => {}));
  calls.reportIncoming({ ...ring, ...who });
  calls.onAnswer("R1");
  calls.onEnd("R1");
  expect(actions.declineCall).toHaveBeenCalledWith("chat", "C1", "R1"); // or it would ring on
  calls.reportIncoming({ ...ring, ...who, ringId: "R2" });
  calls.onAnswer("R2");
  reject(new Error("The call was not answered"));
  await vi.advanceTimersByTimeAsync(0);
  expect(actions.joinCall.mock.calls.map(([, , , isWanted]) => isWanted())).toEqual([false, true]);
});

test("what the person does on the phone's screen happens in the app", async () => {
  calls.reportIncoming({ ...ring, ...who });
  calls.onAnswer("r1");
  await vi.advanceTimersByTimeAsync(0);
  expect([actions.joinCall.mock.calls, done.at(-1)]).toEqual([
    [["chat", "voice", "C1", expect.any(Function)]],
    "active R1",
  ]);
  calls.onMuted("r1", true);
  calls.reportMuted("C1", false); // in the app
  calls.reportMuted("C1", true);
  calls.onMuted("r1", false); // the phone's echo
  expect(done.slice(-2)).toEqual(["active R1", "unmute"]);
  calls.onEnd("r1");
  calls.onEnd("r1");
  expect(actions.setMuted.mock.calls).toEqual([["chat", true]]);
  expect([actions.hangUp.mock.calls, actions.declineCall.mock.calls]).toEqual([[["chat"]], []]);

  actions.joinCall.mockRejectedValue(new Error("No network"));
  calls.reportIncoming({ ...ring, ...who, callId: "C2", ringId: "R2" });
  calls.onAnswer("R2");
  await vi.advanceTimersByTimeAsync(0);
  expect(done.at(-1)).toBe("over R2 failed");
});

test.each([
  ["another device answered", { participants: ["me"], rungAt: {} }, "answeredElsewhere"],
  ["another device declined", { participants: [], rungAt: { me: at(-5) } }, "declinedElsewhere"],
  ["nobody did", { participants: [], rungAt: { me: at(-45) } }, "unanswered"],
])("it stops ringing when %s", (_, state, reason) => {
  calls.reportIncoming({ ...ring, ...who });
  const call = { callId: "c1", ringing: [], startedAt: at(-60), ...state } as unknown as CallState;
  calls.endNotRinging([{ ...call, ringing: ["me"] }], { meId: "me", snapshot: true });
  calls.endNotRinging([], { meId: "me", snapshot: false });
  expect(done).toHaveLength(1);
  calls.endNotRinging([call], { meId: "me", snapshot: false });
  expect(done.at(-1)).toBe(`over R1 ${reason}`);
});

test.each([
  [-100, 10],
  [-5, 40],
  [60, 45],
  [undefined, 45],
])("a ring from %i s on ends in %i s", (from, inSeconds) => {
  expect(ringUntil(from === undefined ? undefined : at(from), NOW)).toBe(NOW + inSeconds * 1000);
});
