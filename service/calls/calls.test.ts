/*
 * Plays calls through a started service with three people, one group of all three and one direct
 * chat between ana and ben. Most tests send requests from a device and look at the last call.state
 * that another one received, moving the service's clock instead of waiting. People, chats and
 * clock are shared by all tests, so calls are hung up and frames and pushes emptied before each.
 * The real media rooms are detached from the calls at the start but kept at hand for the tests
 * that enter them.
 */
import { DisconnectReason, SignalResponse } from "@livekit/protocol";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { CallKeyShare } from "../../src/model/clientFrames";
import type { CallContent } from "../../src/model/content";
import type { ConversationEvent } from "../../src/model/events";
import { ringIdOf } from "../../src/model/ringId";
import { type Device, startService } from "../testing/people";
import type { MediaRooms } from "./RunningCalls";

let service: Awaited<ReturnType<typeof startService>>;
let [ana, ben, cleo]: Device[] = [];
let group = "";
let direct = "";
let rooms: MediaRooms;

beforeAll(async () => {
  service = await startService();
  rooms = service.service.calls.rooms!;
  // An empty list from a real room would count everybody as missing and put them out after 30
  // seconds; with null, watch goes by the connections.
  service.service.calls.rooms = null; // nobody here sends sound
  [ana, ben, cleo] = await service.join("ana", "ben", "cleo");
  group = (await ana.api.conversations.createGroup({ name: "Friends", memberIds: [ben.userId, cleo.userId] }))
    .id;
  direct = (await ana.api.conversations.createDirect(ben.userId)).id;
});
afterAll(() => service.close());
beforeEach(() => {
  for (const device of [ana, ben, cleo]) {
    // Asked for both chats without looking, since hangUp does nothing where there is no call to
    // leave.
    for (const conversationId of [group, direct]) device.request({ type: "call.leave", conversationId });
    device.frames = [];
  }
  // Comes last, because hanging up can itself cause pushes.
  service.controls!.pushes({ empty: true });
});

const start = (device: Device, conversationId: string, kind: "voice" | "video" = "voice") =>
  device.request({ type: "call.start", conversationId, kind });
const join = (device: Device, conversationId: string) =>
  device.request({ type: "call.join", conversationId });
const leave = (device: Device, conversationId: string) =>
  device.request({ type: "call.leave", conversationId });
/**
 * The latest state this device was told, whichever chat it belongs to.
 */
const callOf = (device: Device) => device.received("call.state").at(-1)!;
const wait = (seconds: number) => service.controls!.clock(seconds * 1000);

/** What is left of the last call. */
function summary(device: Device) {
  const event = device.events.findLast(({ type }) => type === "message.new");
  return event?.type === "message.new" ? (event.message.content as unknown as CallContent) : undefined;
}

test("a call rings, is answered and leaves its length behind", () => {
  start(ana, direct, "video");
  // Both are waiting for keys, so the call starts with e2ee off and names them.
  expect(callOf(ben)).toMatchObject({
    ...{ state: "ringing", kind: "video", participants: [ana.userId], ringing: [ben.userId], reached: [] },
    e2ee: { on: false, waitingFor: [ana.userId, ben.userId] },
  });
  const { callId, startedAt, rungAt } = callOf(ben);
  // Has to equal what ringIdFor gives on the service's side, or noteRang would ignore the report.
  const ringId = ringIdOf(callId, startedAt, rungAt![ben.userId]);
  ben.request({ type: "call.rang", callId, ringId });
  expect(callOf(ana).reached).toEqual([ben.userId]);
  wait(10);
  join(ben, direct);
  expect(callOf(ana)).toMatchObject({ state: "active", participants: [ana.userId, ben.userId], ringing: [] });
  // Only these sixty seconds count as length; the ten before lie ahead of answeredAt.
  wait(60);
  // One person leaving is enough in a direct chat: one participant is left and nobody rings.
  leave(ana, direct);
  expect(callOf(ben)).toMatchObject({ callId, state: "ended", participants: [] });
  expect(summary(ben)).toMatchObject({ callId, missed: false, participants: [ana.userId, ben.userId] });
  expect(summary(ben)!.durationMs).toBeGreaterThanOrEqual(60_000);
  expect(join(ben, direct)).toBe("not_found");
});

// Each row is a way to end the call before ben answers, with the reason his phone is given. Giving
// up also reads as missed, because settle stops whoever still rings with that reason.
test.each([
  ["declined", () => ben.request({ type: "call.reject", conversationId: direct }), "rejected"],
  ["not heard", () => wait(46), "missed"],
  ["given up", () => leave(ana, direct), "missed"],
])("a call that is %s ends unanswered everywhere", (_, end, reason) => {
  start(ana, direct);
  const { callId } = callOf(ana);
  end();
  expect(callOf(ben)).toMatchObject({ callId, state: "ended" });
  expect(summary(ana)).toMatchObject({ callId, missed: true, durationMs: 0, participants: [ana.userId] });
  // Ben's pushes come in order: the ring, its end and, if he missed it, one to read. After a
  // refusal there are two, so the third is undefined.
  const pushes = service.controls!.pushes().filter(({ deviceId }) => deviceId === ben.id);
  expect(pushes[0].data).toMatchObject({ type: "call", callId, callerName: "ana" });
  expect(pushes[1].data).toMatchObject({ type: "call.end", callId, reason });
  expect(pushes[2]?.body).toBe(reason === "missed" ? "Missed voice call" : undefined);
});

test("who talks already is busy, and two who call each other meet", () => {
  start(ana, direct);
  // Ana's call is already running in this chat, so ben's start becomes a join and answers it.
  start(ben, direct);
  expect(callOf(ana)).toMatchObject({ state: "active", participants: [ana.userId, ben.userId] });
  // Both others are in the direct call, so they go to busy, nobody rings, and the call is over
  // within the start itself.
  start(cleo, group);
  expect(callOf(cleo)).toMatchObject({ state: "ended", busy: [ana.userId, ben.userId] });
  expect(summary(cleo)).toMatchObject({ missed: true, busy: [ana.userId, ben.userId] });
});

test("in a group people come and go, and are rung again", () => {
  start(ana, group);
  cleo.request({ type: "call.reject", conversationId: group });
  join(ben, group);
  expect(callOf(ana)).toMatchObject({ state: "active", declined: [cleo.userId], ringing: [] });
  // Gives the second ring a later rungAt than the first, which the ring id is made from.
  wait(5);
  const { callId, startedAt } = callOf(ana);
  // Ben is in the call already and is filtered out, so only cleo rings.
  ana.request({ type: "call.ring", conversationId: group, userIds: [cleo.userId, ben.userId] });
  expect(callOf(cleo)).toMatchObject({ declined: [], ringing: [cleo.userId] });
  const ringId = ringIdOf(callId, startedAt, callOf(cleo).rungAt![cleo.userId]);
  expect(ringId).not.toBe(callId);
  cleo.request({ type: "call.rang", callId, ringId: callId }); // the first ring, late
  expect(callOf(ana).reached).toEqual([]);
  cleo.request({ type: "call.rang", callId, ringId });
  expect(callOf(ana).reached).toEqual([cleo.userId]);
  // Long enough for cleo's ring to run out. Ana is then alone with nobody ringing, which would end
  // a direct call but not an answered one in a group.
  wait(46);
  leave(ben, group);
  expect(callOf(ana)).toMatchObject({ state: "active", participants: [ana.userId], ringing: [] });
});

test("a call goes on with the device that joined last, whatever is pressed on the one before", async () => {
  const laptop = await service.signIn("ana");
  start(ana, direct);
  join(ben, direct);
  const before = laptop.received("call.state").length;
  // The same person on a second device: the participants stay as they are, only joinedWith moves
  // to the laptop.
  join(laptop, direct);
  expect(laptop.received("call.state").length).toBeGreaterThan(before); // it may have lost what it knew
  // Ignored, because joinedWith names the laptop now.
  leave(ana, direct);
  expect(callOf(ben)).toMatchObject({ state: "active", participants: [ana.userId, ben.userId] });
  // Takes the call back, so the laptop's leave is the one ignored and the next one from this
  // device ends the call.
  join(ana, direct);
  leave(laptop, direct);
  expect(callOf(ben)).toMatchObject({ state: "active" });
  leave(ana, direct);
  expect(callOf(ben)).toMatchObject({ state: "ended" });
  laptop.disconnect();
});

test("a device doesn't take the call back that has moved on to another one", async () => {
  // Opens a signalling socket with a pass and collects the decoded messages; it is ready once the
  // first has arrived, and heard goes on filling afterwards.
  const enter = async (pass: object, way = "") => {
    const { url, token } = pass as { url: string; token: string };
    const socket = new WebSocket(`${url}/rtc?access_token=${token}${way}`);
    socket.binaryType = "arraybuffer";
    const heard: SignalResponse["message"][] = [];
    socket.addEventListener("message", ({ data }) => {
      heard.push(SignalResponse.fromBinary(new Uint8Array(data)).message);
    });
    await vi.waitFor(() => expect(heard).not.toEqual([]), 10_000);
    return { socket, heard };
  };
  const moved = { case: "leave", value: { reason: DisconnectReason.DUPLICATE_IDENTITY } };
  start(ana, direct);
  // Both passes are ana's, so entering with the second sends the first one's socket away.
  const passes = [await ana.api.calls.token(direct), await ana.api.calls.token(direct)];
  const phone = await enter(passes[0]);
  const laptop = await enter(passes[1]);
  await vi.waitFor(() => expect(phone.heard.at(-1)).toMatchObject(moved));
  // The phone tries its old pass twice, once to resume its session and once as a new join. Either
  // way it gets one answer and then the notice that the call has moved.
  for (const way of ["&reconnect=1&sid=PA_1", ""]) {
    const { heard } = await enter(passes[0], way);
    await vi.waitFor(() => expect(heard).toMatchObject([{ case: way ? "reconnect" : "join" }, moved]));
  }
  expect(rooms.peopleIn(callOf(ana).callId)).toEqual([ana.userId]);
  // The phone's attempts haven't pushed the laptop out.
  expect(laptop.heard.at(-1)).not.toMatchObject(moved);
  laptop.socket.close();
});

test("whoever doesn't come back within half a minute is out", () => {
  start(ana, group);
  join(ben, group);
  join(cleo, group);
  ben.disconnect();
  // Twenty seconds are within the thirty allowed, so ben is still listed although he has no
  // connection.
  wait(20);
  expect(callOf(ana).participants).toContain(ben.userId);
  ben.connect();
  expect(ben.received("snapshot")[0].calls).toMatchObject([{ conversationId: group, state: "active" }]);
  // Forty seconds after he went, but coming back cleared missingSince, so nothing is counted
  // against him any more.
  wait(20);
  expect(callOf(ana).participants).toContain(ben.userId);

  // Connected, but not to the room: a page that was loaded anew.
  const room = [ana.userId, ben.userId, cleo.userId];
  // peopleIn hands out the test's own array, so taking ben out of it makes him leave the room
  // while his connection stays.
  service.service.calls.rooms = { peopleIn: () => room, remove() {}, end() {} };
  room.splice(1, 1);
  // Two steps are needed: the thirty seconds start only when watch first finds ben missing, and
  // the second step then outlasts them.
  wait(1);
  wait(31);
  expect(callOf(ana).participants).toEqual([ana.userId, cleo.userId]);
  service.service.calls.rooms = null;

  const { callId } = callOf(ana);
  // Both run out of time together. The first to be dropped leaves one person in the group call,
  // the second leaves it empty, and still there must be just one summary.
  for (const device of [ana, cleo]) device.disconnect();
  wait(31);
  for (const device of [ana, cleo]) device.connect([{ conversationId: group, seq: 0 }]);
  const { events } = ana.received("events")[0];
  // The group can hold summaries of earlier calls too, so the call's id has to match.
  const isSummary = (event: ConversationEvent) =>
    event.type === "message.new" && (event.message.content as Partial<CallContent>).callId === callId;
  expect(events.filter(isSummary)).toHaveLength(1);
  expect(ana.received("snapshot")[0].calls).toEqual([]);
});

test("keys reach their device, also when it comes later, and only from people in the call", async () => {
  start(ana, group);
  const { callId } = callOf(ana);
  // Of these fields, shareCallKeys compares su and sd with the asking device and looks up the
  // device named in to.
  const share = (from: Device, to: Device): CallKeyShare => ({
    ...{ v: 1, su: from.userId, sd: from.id, to: to.id, by: from.userId, epoch: 1, keyId: "abcdefgh" },
    ...{ e: "A".repeat(43), n: "A".repeat(32), c: "A", sg: "A".repeat(86) },
  });
  // With ben away the share is still accepted and kept on the call; connecting brings it through
  // callKeyFrames.
  ben.disconnect();
  expect(ana.request({ type: "call.key", callId, shares: [share(ana, ben)] })).toMatchObject({ type: "ok" });
  ben.connect();
  expect(ben.received("call.key")).toMatchObject([{ callId, shares: [{ to: ben.id }] }]);
  ben.frames = [];
  // An empty list asks for the keys again. Handing them out doesn't use them up, so the same share
  // comes a second time.
  ben.request({ type: "call.key", callId, shares: [] });
  expect(ben.received("call.key")).toMatchObject([{ callId, shares: [{ to: ben.id }] }]);

  // Cleo is a member of the group but hasn't joined the call; ana, below, has joined but names ben
  // as the sender.
  expect(cleo.request({ type: "call.key", callId, shares: [share(cleo, ben)] })).toBe("forbidden");
  expect(ana.request({ type: "call.key", callId, shares: [share(ben, cleo)] })).toBe("forbidden");
  // Ana was the only participant, so the call ends and its id is no longer found, although the
  // others were still ringing.
  leave(ana, group);
  expect(ana.request({ type: "call.key", callId, shares: [] })).toBe("not_found");
});

test("at a link with a waiting room the maker lets people in", async () => {
  const id = "0123456789abcdef0123456789abcdef";
  await ana.api.callLinks.create({ id, name: null });
  // Without approval a guest gets in straight away, with no knock.
  expect(await ben.api.callLinks.token(id)).toHaveProperty("token");
  await ana.api.callLinks.setApproval(id, true);
  await expect(ben.api.callLinks.setApproval(id, false)).rejects.toMatchObject({ status: 403 });

  expect(await ben.api.callLinks.token(id)).toEqual({ waiting: true });
  expect(await cleo.api.callLinks.token(id)).toEqual({ waiting: true });
  expect((await ana.api.callLinks.waiting(id)).people.map(({ name }) => name)).toEqual(["ben", "cleo"]);
  await ana.api.callLinks.admit(id, ben.userId, true, false);
  await ana.api.callLinks.admit(id, cleo.userId, false, false);
  // The decision reaches each guest with their next request. Telling cleo of the refusal also
  // removes her from the door, so asking once more would count as a new knock.
  expect(await ben.api.callLinks.token(id)).toHaveProperty("url");
  await expect(cleo.api.callLinks.token(id)).rejects.toMatchObject({ status: 403 });
  // Ben is no longer undecided and cleo's entry is gone, so nobody is waiting.
  expect(await ana.api.callLinks.waiting(id)).toEqual({ people: [] });
  await ana.api.callLinks.remove(id);
  await expect(ben.api.callLinks.get(id)).rejects.toMatchObject({ status: 404 });
});

test("what let people into a call doesn't bring them back once they are out of it, or of its chat", async () => {
  // Asks whether a pass would still open its room, without entering it.
  const opens = async (pass: object) => {
    const { token } = pass as { token: string };
    return (await fetch(`${service.url}/rtc/validate?access_token=${token}`)).ok;
  };
  start(ana, group);
  join(ben, group);
  const first = await ben.api.calls.token(group);
  expect(await opens(first)).toBe(true);
  // Puts time between the making of the pass and leftAt, since passes from before somebody left
  // are the ones that stop working.
  wait(2);
  leave(ben, group);
  expect(await opens(first)).toBe(false);
  join(ben, group);
  // leftAt is still set after the return, yet a pass made later opens the room.
  expect(await opens(await ben.api.calls.token(group))).toBe(true);
  const ofCleo = await cleo.api.calls.token(group); // who never joins
  await ana.api.conversations.removeMember(group, cleo.userId);
  expect(await opens(ofCleo)).toBe(false);
  // The call goes on under the same id for the others; cleo alone is told that it ended, so that
  // her phone stops ringing.
  expect(callOf(cleo)).toMatchObject({ callId: callOf(ana).callId, state: "ended", ringing: [] });

  // At a link with a waiting room, everybody was let into one call only.
  const id = "0123456789abcdef0123456789abcde0";
  await ana.api.callLinks.create({ id, name: null });
  const guest = await ben.api.callLinks.token(id);
  await ana.api.callLinks.setApproval(id, true);
  // Turning approval on doesn't take back a pass that was given out before.
  expect(await opens(guest)).toBe(true);
  const host = (await ana.api.callLinks.token(id)) as { url: string; token: string };
  const socket = new WebSocket(`${host.url}/rtc?access_token=${host.token}`);
  // The first message shows that the host's socket has been answered before the room is ended.
  await new Promise((resolve) => socket.addEventListener("message", resolve, { once: true }));
  wait(2);
  rooms.end(id);
  // Ending the room makes the guest's pass useless, who would have to knock now, while the maker's
  // own still opens it.
  expect([await opens(guest), await opens(host)]).toEqual([false, true]);
});
