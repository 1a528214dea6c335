import { afterAll, beforeAll, expect, test } from "vitest";
import { uuidv7 } from "../../src/model/ids";
import { type Device, startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

const pushesTo = (device: Device) =>
  service.controls!.pushes().filter(({ deviceId }) => deviceId === device.id);

function saySealed(from: Device, conversationId: string, more: object = {}) {
  const id = uuidv7();
  const content = { e2ee: 1, sk: "key", it: 0, dv: from.id, n: "n", c: "c", sg: "sg" };
  const clientTs = new Date().toISOString();
  from.request({ type: "message.send", id, conversationId, kind: "text", content, clientTs, ...more });
  return id;
}

test("a sealed message is pushed as its envelope, but not for a locked chat, nor to a parked account", async () => {
  const [ana, ben] = await service.join("ana1", "ben1");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const messageId = saySealed(ana, id);
  const place = { to: ben.userId, conversationId: id, messageId, seq: 1 };
  expect(pushesTo(ben)).toMatchObject([
    { title: null, body: null, data: { ...place, senderName: "ana1", envelope: { e2ee: 1 }, badge: 1 } },
  ]);
  expect(pushesTo(ana)).toEqual([]);

  await ben.api.me.updateCurrentDevice({ lockedChats: [id], language: "es" });
  saySealed(ana, id);
  await ben.api.me.updateCurrentDevice({ parked: true });
  saySealed(ana, id);
  const [, locked, parked] = pushesTo(ben);
  expect(locked).toMatchObject({ title: null, body: "Mensaje nuevo", data: { conversationId: id, seq: 2 } });
  expect(parked).toMatchObject({ title: null, data: { to: ben.userId } });
  expect(JSON.stringify([locked, parked])).not.toMatch(/envelope|ana1/);

  ana.request({ type: "message.delete", messageId });
  expect(pushesTo(ben).at(-1)?.data).toEqual({ to: ben.userId, type: "message.gone", messageId });
});

test("who follows a channel is offered no answer to its posts", async () => {
  const [ana, ben, cleo] = await service.join("ana4", "ben4", "cleo4");
  const memberIds = [ben.userId, cleo.userId];
  const { id } = await ana.api.conversations.createGroup({ name: "News", memberIds, variant: "channel" });
  await ana.api.conversations.setRole(id, cleo.userId, "admin");
  ana.say(id, "We won!");
  expect(pushesTo(ben)).toMatchObject([{ body: "ana4: We won!", category: "read-only" }]);
  expect(pushesTo(cleo)).toMatchObject([{ category: "message" }]);
});

test("a missed call in a locked chat names nobody", async () => {
  const [ana, ben] = await service.join("ana3", "ben3");
  const { id: conversationId } = await ana.api.conversations.createDirect(ben.userId);
  await ben.api.me.updateCurrentDevice({ lockedChats: [conversationId] });
  ana.request({ type: "call.start", conversationId, kind: "voice" });
  ana.request({ type: "call.leave", conversationId });
  const missed = pushesTo(ben).find(({ body }) => body === "Missed voice call");
  expect(missed).toMatchObject({ title: null, category: null });
});

test.each([
  ["all", ["plain", "mention", "reply"]],
  ["mentions", ["mention", "reply"]],
  ["none", []],
] as const)("a chat muted to %s pushes %j", async (level, expected) => {
  const [ana, ben] = await service.join(`ana_${level}`, `ben_${level}`);
  const { id } = await ana.api.conversations.createGroup({ name: "Trip", memberIds: [ben.userId] });
  const own = ben.say(id, "mine");
  const until = level === "all" ? null : "2100-01-01T00:00:00Z";
  await ben.api.conversations.mute(id, until, level);
  const sent = {
    plain: ana.say(id, "hello"),
    mention: saySealed(ana, id, { mentions: [ben.userId] }),
    reply: saySealed(ana, id, { replyToId: own }),
  };
  expect(pushesTo(ben).map(({ data }) => data.messageId)).toEqual(expected.map((name) => sent[name]));
});

test("a test push needs a registered phone and comes five seconds later", async () => {
  const [ana] = await service.join("ana2");
  await expect(ana.api.me.testPush()).rejects.toMatchObject({ status: 409 });
  await ana.api.me.updateCurrentDevice({ pushToken: "token" });
  await ana.api.me.testPush();
  expect(pushesTo(ana)).toEqual([]);
  service.controls!.clock(5000);
  expect(pushesTo(ana)).toHaveLength(1);
});
