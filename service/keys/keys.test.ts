/*
 * Runs key sharing, key requests and key publishing against a started service, with people who
 * talk to it over both its HTTP interface and its socket. The tests share one service, so each
 * joins people under names of its own. Every test builds the conversation that it needs.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { uuidv7 } from "../../src/model/ids";
import { type Device, startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

const share = (from: Device, to: Device) => ({
  v: 1 as const,
  su: from.userId,
  sd: from.id,
  to: to.id,
  e: "e",
  n: "n",
  c: "c",
  sg: "sg",
});

/** A message as the service sees a sealed one. */
function saySealed(from: Device, conversationId: string, iteration: number, sealedBy = from) {
  return from.request({
    type: "message.send",
    id: uuidv7(),
    conversationId,
    kind: "text",
    content: { e2ee: 1, sk: "key", it: iteration, dv: sealedBy.id, n: "n", c: "c", sg: "sg" },
    clientTs: new Date().toISOString(),
  });
}

test("a shared key waits for its device and comes before the messages that it opens", async () => {
  const [ana, ben] = await service.join("ana1", "ben1");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  // Ben has to be away before the share is sent, or it would not have to wait for him.
  ben.disconnect();
  const shares = [share(ana, ben), { ...share(ana, ben), to: uuidv7() }]; // one device is gone
  // The share for the missing device is skipped, and the frame as a whole still succeeds.
  expect(ana.request({ type: "keys.share", shares })).toMatchObject({ type: "ok" });
  saySealed(ana, id, 0);

  const cursors = [{ conversationId: id, seq: 0 }];
  ben.connect(cursors);
  expect(ben.frames.map(({ type }) => type)).toEqual(["snapshot", "keys", "events", "sync.done"]);
  ben.request({ type: "keys.ack", ids: ben.received("keys")[0].shares.map((one) => one.id) });
  // The same cursors again: the keys are gone because they were acknowledged, not because he has
  // caught up.
  ben.connect(cursors);
  expect(ben.received("keys")).toEqual([]);
  // In another's name, a share would take the real one's place.
  expect(ana.request({ type: "keys.share", shares: [{ ...share(ana, ben), sd: ben.id }] })).toBe(
    "bad_request",
  );
});

test("once sealed, a chat takes nothing in the clear", async () => {
  const [ana, ben] = await service.join("ana2", "ben2");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  saySealed(ana, id, 0);
  ben.say(id, "in the clear");
  expect(ben.received("error").at(-1)).toMatchObject({ code: "forbidden" });
  ben.connect();
  const [{ e2eeSince, lastMessage }] = ben.received("snapshot")[0].conversations;
  // The refused message must not have become the last one, so the time of sealing is that of Ana's
  // only message.
  expect(e2eeSince).toBe(lastMessage?.createdAt);
});

test("a newcomer may ask for a key only from the first message that they see", async () => {
  const [ana, ben, cleo] = await service.join("ana3", "ben3", "cleo3");
  const { id } = await ana.api.conversations.createGroup({ name: "Trip", memberIds: [ben.userId] });
  saySealed(ana, id, 0);
  const wanted = { conversationId: id, senderDeviceId: ana.id, keyId: "key" };
  // Cleo is not in the group yet, and the refusal does not tell her that it exists.
  expect(cleo.request({ type: "keys.request", requests: [wanted] })).toBe("not_found");
  await ana.api.conversations.addMembers(id, [cleo.userId]);
  for (const iteration of [5, 6]) saySealed(ana, id, iteration);
  // Its iteration is 0 and lies in Cleo's own span, so it would lower her result from 5 to 0 if
  // the name in the content counted.
  saySealed(cleo, id, 0, ana); // a false name brings nobody further back
  for (const who of [ben, cleo]) who.request({ type: "keys.request", requests: [wanted] });
  // Ben asks first and was there from the start, so he gets 0; Cleo sees iterations 5 and 6, so
  // she gets 5.
  expect(ana.received("keys.requested").map(({ requests }) => requests[0].fromIteration)).toEqual([0, 5]);
});

test("a chat can be sealed when everybody has keys, and new identity keys end the old device keys", async () => {
  const [ana, ben] = await service.join("ana4", "ben4");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const isSealable = () => ana.request({ type: "reactions.sealable", conversationId: id });
  for (const person of [ana, ben]) {
    // Checked before each person publishes: first nobody has keys, then Ana alone, and neither is
    // enough.
    expect(isSealable()).toMatchObject({ sealable: false });
    await person.api.keys.publishIdentity("identity");
    await person.api.keys.publishDevice({ publicKey: "device", signature: "signature" });
  }
  expect(isSealable()).toMatchObject({ sealable: true });
  // The same identity key once more changes nothing, so the device key signed by it stays.
  await ben.api.keys.publishIdentity("identity");
  expect((await ben.api.keys.me()).device).not.toBeNull();
  await ben.api.keys.publishIdentity("another");
  const { members } = await ana.api.keys.conversation(id);
  // Ben has lost his device key and Ana keeps hers. Sorting makes the result independent of the
  // order of the members.
  expect(members.map(({ devices }) => devices.length).sort()).toEqual([0, 1]);
});
