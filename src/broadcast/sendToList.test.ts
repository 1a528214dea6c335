import { asc } from "drizzle-orm";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Device, logIn, startService } from "../../service/testing/people";
import { acceptChange, setVerified } from "../crypto/identity";
import { pinIdentity } from "../crypto/identityPins";
import { db } from "../db/connection";
import { listUsers } from "../db/peopleQueries";
import { messages, users } from "../db/schema/chats";
import { directChatWith } from "../db/sharedChats";
import { ApiError, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { setConnectionParts, startEngine, stopEngine } from "../sync/connection";
import { testConnectionParts } from "../sync/testing/testDependencies";
import { useToastStore } from "../ui/toast";
import { type BroadcastList, useBroadcastStore } from "./broadcastStore";
import { listPeople } from "./listPeople";
import { broadcastText } from "./sendToList";

const NO_NETWORK = new ApiError(0, "network", "No network");

let service: Awaited<ReturnType<typeof startService>>;
let meId: string;
let ben: Device;
let cleo: Device;
let dan: Device;
let eve: Device;

beforeAll(async () => {
  setConnectionParts(testConnectionParts);
  service = await startService();
  [, ben, cleo, dan, eve] = await service.join("ana", "ben", "cleo", "dan", "eve");
  const { token, user } = await logIn("ana");
  meId = user.id;
  setApiToken(token);
  startEngine({ token, meId });
});
beforeEach(async () => {
  await expect.poll(() => listUsers(db).length).toBe(5);
});
afterEach(() => void vi.restoreAllMocks());
afterAll(async () => {
  stopEngine();
  await service.close();
});

function listOf(...userIds: string[]): BroadcastList {
  return { id: "list", name: "News", userIds, createdAt: 0 };
}

const sentTexts = () => db.select().from(messages).orderBy(asc(messages.id)).all();
const toast = () => useToastStore.getState().message;

test("everybody is written to in their own chat, in the order of the list", async () => {
  await broadcastText(listOf(meId, cleo.userId, ben.userId, "unknown"), "Party!", meId);
  const chats = sentTexts().map(({ conversationId }) => conversationId);
  expect(chats).toHaveLength(2);
  expect([cleo, ben].map(newChatOf)).toEqual(chats);
  expect(useBroadcastStore.getState().sent).toMatchObject([{ listId: "list", preview: "Party!", chats: 2 }]);
  expect(toast()).toBe("Sent to 2 chats");
});

test("whoever has no chat yet and can't get one is counted, and keeps nobody else from the news", async () => {
  const asking = vi.spyOn(api.conversations, "createDirect").mockRejectedValue(NO_NETWORK);
  expect(await broadcastText(listOf(dan.userId, eve.userId, ben.userId), "Again", meId)).toBe(true);
  expect(toast()).toBe("Sent to 1 chat · 2 people were not reached");
  expect(asking).toHaveBeenCalledOnce(); // each more would take as long as the first
  await expect(broadcastText(listOf(dan.userId), "Again", meId)).rejects.toThrow("No network");
});

test("whoever got a chat gets the news, also when the answer about it is lost", async () => {
  const { createDirect } = api.conversations;
  vi.spyOn(api.conversations, "createDirect").mockImplementation(async (userId) => {
    await createDirect(userId);
    await expect.poll(() => directChatWith(db, meId, userId)).not.toBeNull();
    throw NO_NETWORK;
  });
  expect(await broadcastText(listOf(dan.userId), "Still there?", meId)).toBe(true);
  expect(toast()).toBe("Sent to 1 chat");
});

test("whoever has a new security code is not reached until the person has looked at it", async () => {
  pinIdentity(db, ben.userId, "the one that was compared");
  setVerified(db, ben.userId, true);
  pinIdentity(db, ben.userId, "another");
  expect(await broadcastText(listOf(ben.userId, cleo.userId), "It is 4711", meId)).toBe(true);
  expect(toast()).toBe("Sent to 1 chat · 1 person was not reached");
  expect(sentTexts().at(-1)?.conversationId).toBe(newChatOf(cleo));
  acceptChange(db, ben.userId);
});

test("a list of blocked people gets nothing", async () => {
  db.update(users).set({ blocked: true }).run();
  const before = sentTexts().length;
  expect(await broadcastText(listOf(ben.userId, cleo.userId), "Hello?", meId)).toBe(false);
  expect(toast()).toBe("Nobody on this list can get messages from you now");
  expect(sentTexts()).toHaveLength(before);
});

test("a list's line names two people and counts the others it knows", () => {
  const line = (...userIds: string[]) => listPeople(db, listOf(...userIds));
  expect(line(ben.userId, "unknown", cleo.userId)).toBe("ben and cleo");
  expect(line(ben.userId, cleo.userId, dan.userId, meId)).toBe("ben, cleo and 2 more");
});

function newChatOf(person: Device) {
  return person.received("conversation.updated").at(-1)?.conversation.id;
}
