/*
 * Drives the linking loop on a fake clock, with the service's start and claim replaced by mocks,
 * and records the states it shows. Since beforeEach starts the loop, a first link has been asked
 * for before the test body runs, and answers prepared there for start apply from the second link
 * on. Time moves only when a test advances it, so the counts of calls are exact.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { agreementKeyPair } from "../../crypto/primitives";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import type { AuthResponse } from "../../model/account";
import type { LinkStartResponse } from "../../model/deviceLinks";
import { uuidv7 } from "../../model/ids";
import { useAuthStore } from "../authStore";
import { parseLinkCode, sealLink } from "../keys/handoffCodes";
import { type ComputerLinkState, linkThisComputer } from "./computerLink";

const auth = { token: "token", deviceId: uuidv7(), user: { id: uuidv7() } } as AuthResponse;
const MINUTE_MS = 60_000;

let states: ComputerLinkState[];
let stop: () => void;
const shown = () => states.map((state) => state.phase);

beforeEach(() => {
  vi.restoreAllMocks();
  vi.useFakeTimers();
  useAuthStore.setState({ status: "signedOut" });
  states = [];
  vi.spyOn(api.links, "start").mockImplementation(async () => newLink(MINUTE_MS));
  vi.spyOn(api.links, "claim").mockResolvedValue({ status: "waiting" });
  stop = linkThisComputer((state) => states.push(state));
  // Vitest runs the returned function after the test. It calls whatever `stop` holds by then, so
  // it also ends a loop that the test itself started.
  return () => {
    stop();
    vi.useRealTimers();
  };
});

test("shows a new code when one runs out, by the clock or by the service's word", async () => {
  await vi.advanceTimersByTimeAsync(MINUTE_MS - 1);
  // Claims go out at 2000, 4000 and so on up to 58,000 ms, which makes 29. The 30th falls on
  // 60,000 ms, is told to wait and finds the end reached, so a new code is asked for.
  expect(api.links.claim).toHaveBeenCalledTimes(29);
  expect(api.links.start).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(api.links.start).toHaveBeenCalledTimes(2);

  vi.mocked(api.links.claim).mockRejectedValueOnce(new ApiError(404, "not_found", "Gone"));
  await vi.advanceTimersByTimeAsync(2000);
  expect(shown()).toEqual(["showing", "showing", "showing"]);
  expect(new Set(states.map((state) => JSON.stringify(state))).size).toBe(3);
});

test("a clock that runs ahead causes no storm of codes", async () => {
  vi.mocked(api.links.start).mockImplementation(async () => newLink(-MINUTE_MS));
  // Uses up the good first link. The one after it is already over on arrival, so it gets no end by
  // the clock, and the second minute must pass without another start.
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  vi.mocked(api.links.start).mockClear();
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(api.links.start).not.toHaveBeenCalled();
});

test.each([
  ["cannot be reached", () => Promise.reject(new ApiError(0, "network", "Offline")), "Could not reach"],
  ["answers nonsense", () => Promise.resolve({} as LinkStartResponse), "Something went wrong"],
])("says so when the service %s, and tries again", async (_name, answer, message) => {
  // A 404 ends the first link after 2000 ms, so that the next start meets the prepared answer. The
  // retry follows 5000 ms later.
  vi.mocked(api.links.claim).mockRejectedValueOnce(new ApiError(404, "not_found", "Gone"));
  vi.mocked(api.links.start).mockImplementationOnce(answer);
  await vi.advanceTimersByTimeAsync(2000);
  expect(states.at(-1)).toEqual({ phase: "failed", message: expect.stringContaining(message) });
  await vi.advanceTimersByTimeAsync(5000);
  expect(shown()).toEqual(["showing", "failed", "showing"]);
});

test("signs in also when the keys cannot be opened, but not once the panel is gone", async () => {
  await vi.advanceTimersByTimeAsync(0);
  const [state] = states;
  const target = parseLinkCode(state.phase === "showing" ? state.code : "")!;
  // Sealed for a key pair that the loop does not hold, so opening it fails.
  const forOther = sealLink(new Uint8Array(16), { ...target, publicKey: agreementKeyPair().publicKey });
  const linked = { status: "linked" as const, auth, sealed: forOther };

  vi.mocked(api.links.claim).mockImplementationOnce(async () => {
    // Stops while the claim is under way: the approval still arrives, but the loop checks the
    // signal before it shows "linking" or signs in.
    stop();
    return linked;
  });
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(api.links.claim).toHaveBeenCalledTimes(1);
  expect([shown(), useAuthStore.getState().status]).toEqual([["showing"], "signedOut"]);

  vi.mocked(api.links.claim).mockResolvedValue(linked);
  stop = linkThisComputer((next) => states.push(next));
  await vi.advanceTimersByTimeAsync(2000);
  expect([states.at(-1)?.phase, useAuthStore.getState().status]).toEqual(["linking", "signedIn"]);
});

function newLink(lifetimeMs: number) {
  return {
    linkId: uuidv7(),
    claim: "c".repeat(16),
    expiresAt: new Date(Date.now() + lifetimeMs).toISOString(),
  };
}
