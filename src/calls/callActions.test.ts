/*
 * Runs the call actions against a mocked engine and reads the outcome from the call store. The
 * tests alternate between what the person does, through `startCall`, `joinCall`, `hangUp` or
 * `declineCall`, and what the service says, fed in with `tell` for one call or `tellAll` for a
 * snapshot. The order of the two is the point of many tests, so some requests are left unanswered
 * or not awaited on purpose. Stores, tables and the app phase are shared, which is why they are
 * set up before each test and cleared after it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useAuthStore } from "../auth/authStore";
import { useE2eeStore } from "../crypto/e2eeStore";
import { setVerified } from "../crypto/identity";
import { pinIdentity } from "../crypto/identityPins";
import { db } from "../db/connection";
import { conversationMembers } from "../db/schema/chats";
import { chatReaders, identityKeys } from "../db/schema/encryption";
import { kv } from "../db/schema/queues";
import { addMember } from "../db/testing/rows";
import { TransportError } from "../foundation/transportError";
import type { Me } from "../model/account";
import type { CallState } from "../model/callState";
import { setAppPhase } from "../platform/appState.node";
import { callAccess } from "../platform/callAccess";
import * as connection from "../sync/connection";
import * as engineInUse from "../sync/engineInUse";
import { useAskStore } from "../ui/ask";
import { declineCall, hangUp, joinCall, startCall } from "./callActions";
import { useCallStore } from "./callStore";
import { callNews } from "./callsInConnection";
import { answerFromPhone } from "./phone/answerFromPhone";
import { setAppOpen } from "./phone/appIsOpen";

const rings: CallState = {
  ...{ conversationId: "chat", callId: "call", kind: "voice", state: "ringing", answeredAt: null },
  ...{ startedBy: "ana", startedAt: new Date().toISOString(), participants: ["ana"], ringing: ["me"] },
  e2ee: { on: true, waitingFor: [] },
};
/**
 * The same `callId` as in `rings`, so telling one after the other reads as a single call being
 * answered. Tests that need another call override the id.
 */
const withMe: CallState = { ...rings, state: "active", participants: ["ana", "me"], ringing: [] };
const lost = new TransportError("closed", "Connection lost");

const engine = { startCall: vi.fn(), joinCall: vi.fn(), leaveCall: vi.fn(), rejectCall: vi.fn() };
const { onCallState: tell, onCallsSnapshot: tellAll } = callNews;
const now = () => useCallStore.getState();

beforeEach(() => {
  // The reset drops answers that a test made hang or throw. The resolved promise has to be put
  // back, since `declineCall` chains `.catch` onto what `rejectCall` returns.
  for (const request of Object.values(engine)) request.mockReset().mockResolvedValue(undefined);
  vi.spyOn(engineInUse, "getEngine").mockReturnValue(engine as never);
  vi.spyOn(engineInUse, "maybeEngine").mockReturnValue(engine as never);
  useAuthStore.setState({ me: { id: "me" } as Me });
  useE2eeStore.getState().setStatus("ready");
  for (const userId of ["me", "ana"]) addMember(db, "chat", userId);
});
afterEach(() => {
  vi.restoreAllMocks();
  now().reset();
  useE2eeStore.getState().reset();
  useAskStore.setState({ asked: [] });
  setAppPhase("active");
  for (const table of [chatReaders, conversationMembers, identityKeys, kv]) db.delete(table).run();
});

test("a phone that has no keys yet leaves an encrypted call to the person's other phones", async () => {
  tell(rings);
  useE2eeStore.getState().setStatus("restore");
  await joinCall(rings);
  // The join has already returned with the question still open, so here it doesn't wait for an
  // answer.
  expect(useAskStore.getState().asked).toHaveLength(1);
  expect(engine.joinCall).not.toHaveBeenCalled();

  useE2eeStore.getState().setStatus("ready");
  await joinCall(rings);
  expect(engine.joinCall).toHaveBeenCalledWith("chat");
});

test("what the person pressed holds, whatever the others and the service make of the call", async () => {
  tell({ ...rings, kind: "video" });
  // One participant and one person ringing make two, so `goesOn` is true and this joins the call
  // instead of starting another. The kind passed on is the pressed one, voice, not the call's
  // video.
  await startCall("chat", "voice");
  expect(engine.joinCall).toHaveBeenCalledTimes(1);
  tell({ ...withMe, kind: "video", e2ee: { on: false, waitingFor: [] } });
  expect(now().agreed).toEqual({ callId: "call", kind: "voice", hasCamera: false, isSealed: true });

  await startCall("chat", "video");
  await joinCall(withMe);
  expect(engine.joinCall).toHaveBeenCalledTimes(1); // in it already
  expect(now().agreed?.kind).toBe("voice");
});

test("the first news with this person in it names a call that begins here; another one is not theirs", async () => {
  await startCall("chat", "voice");
  // Only ana takes part in this one. `withFirstNews` accepts a call for a null id only if its
  // participants include this person, so both fields stay null.
  tell({ ...rings, callId: "of others", ringing: [] });
  expect(now().agreed).toMatchObject({ callId: null, isSealed: null });
  tell(withMe);
  expect(now().agreed).toMatchObject({ callId: "call", isSealed: true });

  // This person is listed here, but the agreed id is already `call`. A different id is a different
  // call, which nobody agreed to on this phone, so they are taken out and the service is told.
  tell({ ...withMe, callId: "next", e2ee: { on: false, waitingFor: [] } });
  expect([now().joinedConversationId, now().agreed]).toEqual([null, null]);
  expect(engine.leaveCall).toHaveBeenCalledWith("chat");
});

test("whoever ends a call and calls again at once is in the next one", async () => {
  await startCall("chat", "voice");
  tell(withMe);
  // Not awaited, so that the next press follows at once. `hangUp` clears the joined call before
  // its first await, and a call of two can't go on without this person, so a new one is started
  // rather than the old one joined.
  void hangUp("chat");
  await startCall("chat", "video");
  expect(engine.startCall).toHaveBeenLastCalledWith("chat", "video");
  // The end of the first call arrives after the second was asked for and must leave that attempt
  // alone. Its id comes from the news after this.
  tell({ ...withMe, state: "ended", participants: [] });
  tell({ ...withMe, callId: "next" });
  expect(now().agreed).toMatchObject({ callId: "next", kind: "video" });

  // With three people the call outlives the hang-up, so the person comes back to the same id.
  const ofThree = { ...withMe, callId: "next", participants: ["ana", "ben", "me"] };
  tell(ofThree);
  void hangUp("chat");
  await joinCall(ofThree);
  // The news of leaving comes only after the rejoin. The id can't tell the two apart, and taking
  // this at its word would throw the person out again.
  tell({ ...ofThree, participants: ["ana", "ben"] });
  tell(ofThree);
  expect(now().joinedConversationId).toBe("chat");
});

test("what the service tells before it has heard of a hang-up holds for no call after that", async () => {
  const answers: (() => void)[] = [];
  const isAnswered = () => new Promise<void>((resolve) => answers.push(resolve));
  for (const request of Object.values(engine)) request.mockImplementation(isAnswered);
  // Requests hang until the test calls their entry in `answers`. The counts add up: 1 is the first
  // start, 3 adds a leave and the second start, 5 adds another leave and the rejoin.
  const asked = (count: number) => vi.waitFor(() => expect(answers).toHaveLength(count));

  const alone: CallState = { ...rings, startedBy: "me", participants: ["me"], ringing: ["ana"] };
  const first = startCall("chat", "voice");
  await asked(1);
  void hangUp("chat");
  const second = startCall("chat", "video");
  await asked(3);
  answers[0]();
  await first;
  // Being listed in the participants would normally name the call that begins here. The leave is
  // still unanswered, though, so this speaks of the first call and must not give its id to the
  // second.
  tell(alone);
  answers[1]();
  tell({ ...alone, state: "ended", participants: [], ringing: [] });
  answers[2]();
  await second;
  const ofThree = { ...withMe, callId: "next", participants: ["ana", "ben", "me"] };
  tell(ofThree);
  expect(now().agreed).toMatchObject({ callId: "next", kind: "video" });

  void hangUp("chat");
  const back = joinCall(ofThree);
  await asked(5);
  // Still from before the leave was heard, although it lists this person. Taken as proof of the
  // rejoin, it would make the next news, without them, look like the end of their call.
  tell({ ...ofThree, reached: ["dan"] });
  answers[3]();
  tell({ ...ofThree, participants: ["ana", "ben"] });
  answers[4]();
  await back;
  tell(ofThree);
  expect(now().joinedConversationId).toBe("chat");
});

test("a chat whose keys this phone knows is called encrypted, or not at all", async () => {
  pinIdentity(db, "ana", "key");
  await startCall("chat", "voice");
  // The pinned key has set `isSealed` before any news, and `withFirstNews` keeps a value that
  // isn't null. Otherwise `on: false` would have made it false.
  tell({ ...withMe, e2ee: { on: false, waitingFor: ["ana"] } });
  expect(now().agreed?.isSealed).toBe(true);
});

// The timers fire after the request has failed, so in those two cases the join has to wait for the
// snapshot to learn whether the service has this person in the call.
test.each<[string, () => void, isIn: boolean]>([
  ["the news came before", () => tell(withMe), true],
  ["the next connection tells", () => setTimeout(() => tellAll([withMe])), true],
  ["the service never heard", () => setTimeout(() => tellAll([rings])), false],
])("an answer that gets lost ends no call that goes on: %s", async (_, happens, isIn) => {
  tell(rings);
  engine.joinCall.mockImplementation(async () => {
    happens();
    throw lost;
  });
  await joinCall(rings);
  expect(now().joinedConversationId).toBe(isIn ? "chat" : null);
  expect(engine.leaveCall).toHaveBeenCalledTimes(isIn ? 0 : 1);
});

test("whoever ends a call before the service has heard of it isn't in it later", async () => {
  // Clears the joined call while the start request is under way, as a hang-up would. Without a
  // leave afterwards, the service would go on counting this person in.
  engine.startCall.mockImplementation(async () => now().setJoined(null));
  await startCall("chat", "voice");
  expect(engine.leaveCall).toHaveBeenCalled();
});

test("only the microphone decides who can take part", async () => {
  // A copy, because `callAccess` is changed in place below and `restoreAllMocks` knows nothing of
  // such assignments.
  const allowed = { ...callAccess };
  const refuse = async () => ({ granted: false });
  const refused = { read: refuse, request: refuse };
  Object.assign(callAccess, { microphone: refused, camera: refused });
  await startCall("chat", "video");
  expect(now().joinedConversationId).toBeNull();
  callAccess.microphone = allowed.microphone;
  await startCall("chat", "video");
  expect(now().agreed).toMatchObject({ kind: "video", hasCamera: false });
  Object.assign(callAccess, allowed);
});

test("whoever accepts a call and declines it while the microphone is asked for stays out, until they join it", async () => {
  const { microphone } = callAccess;
  const { promise, resolve } = Promise.withResolvers<{ granted: boolean }>();
  const request = vi.fn(() => promise);
  callAccess.microphone = { read: async () => ({ granted: false }), request };
  tell(rings);
  const accepting = joinCall(rings);
  await vi.waitFor(() => expect(request).toHaveBeenCalled());
  declineCall(rings);
  resolve({ granted: true });
  await accepting;
  expect([now().joinedConversationId, engine.joinCall.mock.calls]).toEqual([null, []]);
  // `joinCall` compares the declined state with the one at its start. Before, it went from false
  // to true, so the join was dropped; now it is true from the start and stays so, and the join
  // goes through.
  await joinCall(rings);
  expect(now().joinedConversationId).toBe("chat");
  callAccess.microphone = microphone;
});

test("whoever answers outside of the app isn't heard once the phone shows that as over, though others talk on", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  // Holds the answer between two steps: the call is already joined in the store, but no request
  // has gone out. That is when `isWanted` turns false.
  vi.spyOn(connection, "whenConnected").mockReturnValue(promise);
  vi.spyOn(connection, "isConnected").mockReturnValue(true);
  setAppOpen(true);
  tell(rings);
  let isWanted = true;
  const answering = answerFromPhone("chat", "voice", "call", () => isWanted);
  await vi.waitFor(() => expect(now().joinedConversationId).toBe("chat"));
  isWanted = false;
  resolve();
  await expect(answering).rejects.toThrow();
  expect([now().joinedConversationId, engine.joinCall.mock.calls]).toEqual([null, []]);
});

test("nobody talks to a verified contact with a new security code without having read of it", async () => {
  pinIdentity(db, "ana", "first");
  setVerified(db, "ana", true);
  pinIdentity(db, "ana", "second");
  tell(rings);
  const answer = async (key: string) => {
    await vi.waitFor(() => expect(useAskStore.getState().asked).toHaveLength(1));
    useAskStore.getState().asked[0].answer(key);
  };
  // Both run together, since the join stays pending until the question is answered; awaiting it
  // first would never end.
  await Promise.all([joinCall(rings), answer("cancel")]);
  expect(now().joinedConversationId).toBeNull();

  // Behind the locked screen nobody can be asked. The phone stops ringing, the app goes on.
  setAppOpen(true);
  setAppPhase("background");
  await expect(answerFromPhone("chat", "voice", "call")).rejects.toThrow();
  expect([now().joinedConversationId, engine.joinCall.mock.calls]).toEqual([null, []]);

  setAppPhase("active");
  await Promise.all([joinCall(rings), answer("call")]);
  expect(now().joinedConversationId).toBe("chat");
});
