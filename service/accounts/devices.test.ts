/*
 * Runs a whole service and walks through the ways a device loses its sign-in: a password change
 * elsewhere, a month without use, and the deletion of the account. The tests share one service,
 * which is why each joins under usernames of its own. Time is moved by the service's clock control
 * instead of waiting.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Device, startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

const DAY_MS = 24 * 60 * 60 * 1000;
/**
 * The service stores this as JSON and hands it back on a claim, so short strings are enough here.
 */
const sealed = { e: "e", n: "n", c: "c" };

/**
 * Both ways in have to be shut: a call gets 401, and a new connection throws.
 */
async function expectSignedOut(device: Device) {
  await expect(device.api.me.get()).rejects.toMatchObject({ status: 401 });
  expect(() => device.connect()).toThrow();
}

test("a new password signs the other devices out: they get 401 and nothing more", async () => {
  const [ana, ben] = await service.join("ana1", "ben1");
  const tablet = await service.signIn("ana1");
  const { id } = await ben.api.conversations.createDirect(ana.userId);
  // The wrong password goes first. Its 403 must leave ana signed in, since the next call uses the
  // same device.
  const passwords = { currentPassword: "wrong", newPassword: "new password" };
  await expect(ana.api.me.changePassword(passwords)).rejects.toMatchObject({ status: 403 });
  await ana.api.me.changePassword({ ...passwords, currentPassword: "password" });

  // Emptied after the password change, so that the count below covers only what ben's message
  // would have brought. Ana's own device, which made the change, still receives it.
  tablet.frames = [];
  ben.say(id, "hello");
  expect([tablet.frames.length, ana.events.length]).toEqual([0, 1]);
  await expectSignedOut(tablet);
  expect((await ana.api.me.devices()).devices).toHaveLength(1);
});

test("a computer collects its sign-in as often as answers get lost, and ends after a month unused", async () => {
  const [ana] = await service.join("ana2");
  const info = { platform: "web" as const, name: "Laptop", appVersion: "1.7.0" };
  const { linkId, claim } = await ana.api.links.start({ publicKey: "key", device: info });
  expect(await ana.api.links.claim(linkId, claim)).toEqual({ status: "waiting" });
  expect(await ana.api.links.view(linkId)).toMatchObject({ publicKey: "key", device: { name: "Laptop" } });
  await ana.api.links.approve(linkId, { sealed });
  await expect(ana.api.links.approve(linkId, { sealed })).rejects.toMatchObject({ code: "conflict" });
  // As long as a real claim, which is 32 bytes in base64url, but with another hash.
  await expect(ana.api.links.claim(linkId, "x".repeat(43))).rejects.toMatchObject({ code: "not_found" });

  // The second answer can equal the first because the token is derived from the claim, not drawn
  // anew.
  const answers = [await ana.api.links.claim(linkId, claim), await ana.api.links.claim(linkId, claim)];
  expect(answers[1]).toEqual(answers[0]);
  const [linked] = answers;
  if (linked.status !== "linked") throw new Error("Not linked");
  const computer = service.deviceOf(linked.auth);
  // One day past the 30-day limit. A connected computer is noted as seen instead of being ended,
  // so its month starts again and a second jump is needed after it disconnects.
  service.controls!.clock(31 * DAY_MS);
  expect((await computer.api.me.get()).id).toBe(ana.userId); // connected all the time
  computer.disconnect();
  service.controls!.clock(31 * DAY_MS);
  await expectSignedOut(computer);
  // Ana's first device outlives both jumps: only devices that came from a link are ended for lack
  // of use.
  expect((await ana.api.me.devices()).devices).toHaveLength(1);
});

test("a deleted account leaves its groups and keeps nothing but its old messages", async () => {
  const [ana, ben] = await service.join("ana3", "ben3");
  const group = await ana.api.conversations.createGroup({ name: "Trip", memberIds: [ben.userId] });
  const direct = await ben.api.conversations.createDirect(ana.userId);
  ana.say(direct.id, "remember me");
  await ana.api.keys.publishIdentity("identity");
  await expect(ana.api.me.deleteAccount({ password: "wrong" })).rejects.toMatchObject({ status: 403 });
  await ana.api.me.deleteAccount({ password: "password" });

  await expectSignedOut(ana);
  const { user } = ben.received("user.updated").at(-1)!;
  expect(user).toMatchObject({ id: ana.userId, displayName: "Deleted account", deleted: true });
  // Ben is the only member left, so the group becomes his.
  expect(ben.events.at(-1)).toMatchObject({ type: "member.role", conversationId: group.id, role: "owner" });
  expect((await ben.api.keys.user(ana.userId)).identityKey).toBeNull();
  ben.say(direct.id, "hello?");
  expect(ben.received("error").at(-1)?.code).toBe("forbidden");
  // Just "remember me": the refused "hello?" was not stored.
  expect((await ben.api.conversations.messages(direct.id, undefined, 10)).messages).toHaveLength(1);
  await service.join("ana3"); // the name is free again
});
