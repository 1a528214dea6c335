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
