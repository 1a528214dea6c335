import { afterAll, beforeAll, expect, test } from "vitest";
import { startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

test("who is in a community joins its groups by themselves; its admins bring in groups that they run", async () => {
  const [ana, ben, cleo] = await service.join("ana", "ben", "cleo");
  const { conversations } = ana.api;
  const town = await conversations.createGroup({
    name: "Town",
    memberIds: [ben.userId],
    variant: "community",
  });
  const choir = await conversations.createGroup({ name: "Choir", memberIds: [cleo.userId] });
  await expect(ben.api.conversations.joinFromCommunity(choir.id)).rejects.toMatchObject({ status: 404 });
  await expect(cleo.api.conversations.setInCommunity(town.id, choir.id, true)).rejects.toMatchObject({
    status: 404,
  });
  await ana.api.conversations.setInCommunity(town.id, choir.id, true);
  expect(cleo.received("conversation.updated").at(-1)?.conversation.communityId).toBe(town.id);

  const listed = { id: choir.id, name: "Choir", memberCount: 2, member: false };
  expect((await ben.api.conversations.communityGroups(town.id)).groups).toMatchObject([listed]);
  await ben.api.conversations.joinFromCommunity(choir.id);
  expect(cleo.events.at(-1)).toMatchObject({ type: "member.added", userId: ben.userId, fromCommunity: true });
  await expect(ana.api.conversations.setInCommunity(town.id, town.id, true)).rejects.toMatchObject({
    code: "conflict",
  });
  await ana.api.conversations.setInCommunity(town.id, choir.id, false);
  expect(ben.received("conversation.updated").at(-1)?.conversation.communityId).toBeNull();
});

test("whom an admin removed comes back only when somebody adds them", async () => {
  const [ben, cleo] = await service.join("ben2", "cleo2");
  const town = await ben.api.conversations.createGroup({
    name: "Town",
    memberIds: [cleo.userId],
    variant: "community",
  });
  const family = await ben.api.conversations.createGroup({ name: "Family", memberIds: [] });
  await ben.api.conversations.setInCommunity(town.id, family.id, true);
  const { token } = await ben.api.conversations.newInviteLink(family.id);
  const ways = [
    () => cleo.api.conversations.joinFromCommunity(family.id),
    () => cleo.api.groupInvites.join(token!),
  ];
  await ways[0]();
  await ben.api.conversations.removeMember(family.id, cleo.userId);
  for (const join of ways) await expect(join()).rejects.toMatchObject({ code: "forbidden" });

  await ben.api.conversations.addMembers(family.id, [cleo.userId]);
  for (const join of ways) {
    await cleo.api.conversations.leave(family.id);
    await join(); // who left by themselves may change their mind
  }
});

test("who runs a group takes it out of its community, also after leaving that", async () => {
  const [ana, ben, cleo] = await service.join("ana3", "ben3", "cleo3");
  const town = await ana.api.conversations.createGroup({
    name: "Town",
    memberIds: [ben.userId],
    variant: "community",
  });
  await ana.api.conversations.setRole(town.id, ben.userId, "admin");
  const family = await ben.api.conversations.createGroup({ name: "Family", memberIds: [cleo.userId] });
  const choir = await ben.api.conversations.createGroup({ name: "Choir", memberIds: [cleo.userId] });
  for (const { id } of [family, choir]) await ben.api.conversations.setInCommunity(town.id, id, true);
  await ben.api.conversations.leave(town.id);

  await expect(cleo.api.conversations.setInCommunity(town.id, family.id, false)).rejects.toMatchObject({
    status: 404,
  });
  await ben.api.conversations.setInCommunity(town.id, family.id, false);
  expect(cleo.received("conversation.updated").at(-1)?.conversation).toMatchObject({
    id: family.id,
    communityId: null,
  });
  expect((await ana.api.conversations.communityGroups(town.id)).groups).toMatchObject([{ id: choir.id }]);

  await ana.api.conversations.leave(town.id);
  expect(cleo.received("conversation.updated").at(-1)?.conversation).toMatchObject({
    id: choir.id,
    communityId: null,
  });
});
