import { eq } from "drizzle-orm";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Device, logIn, startService } from "../../service/testing/people";
import { useE2eeStore } from "../crypto/e2eeStore";
import { db } from "../db/connection";
import { conversations, messages, reactions } from "../db/schema/chats";
import { outbox } from "../db/schema/queues";
import { setApiToken } from "../foundation/api";
import type { api } from "../foundation/endpoints";
import { setAppPhase } from "../platform/appState.node";
import { isConnected, setConnectionParts, startEngine, stopEngine, whileConnected } from "./connection";
import { useConnectionStore } from "./connectionStore";
import { testConnectionParts } from "./testing/testDependencies";

// This phone is Ana's, with all that it consists of; Ben only speaks the protocol.

let service: Awaited<ReturnType<typeof startService>>;
let ben: Device;
let ana: Awaited<ReturnType<typeof api.auth.login>>;
let chat: string;

beforeAll(async () => {
  setConnectionParts(testConnectionParts);
  service = await startService();
  [, ben] = await service.join("ana", "ben");
  ana = await logIn("ana");
  chat = (await ben.api.conversations.createDirect(ana.user.id)).id;
  setApiToken(ana.token);
  useE2eeStore.getState().setStatus("setup"); // neither of them has keys
});

afterAll(async () => {
  stopEngine();
  await service.close();
});

function start() {
  return startEngine({ token: ana.token, meId: ana.user.id });
}

function synced() {
  return expect.poll(() => useConnectionStore.getState().state).toBe("synced");
}

function stored(id: string) {
  return db.select().from(messages).where(eq(messages.id, id)).get();
}

test("brings what was missed and what comes, and sends what was written without a connection", async () => {
  const missed = ben.say(chat, "Are you there?");
  const engine = start();
  await synced();
  await expect.poll(() => stored(missed)?.content).toEqual({ type: "text", text: "Are you there?" });

  const live = ben.say(chat, "Hello?");
  await expect.poll(() => stored(live)?.status).toBe("sent");

  setAppPhase("background");
  expect(isConnected()).toBe(false);
  const text = { conversationId: chat, kind: "text" as const, content: { type: "text", text: "Yes!" } };
  const answer = engine.sendMessage({ ...text, replyToId: live });
  engine.toggleReaction(live, "👍");
  expect(stored(answer)).toMatchObject({ status: "pending", seq: null });

  setAppPhase("active");
  await expect.poll(() => db.select().from(outbox).all()).toEqual([]);
  expect(stored(answer)).toMatchObject({ status: "sent", replyToId: live });
  expect(ben.events.map(({ type }) => type)).toEqual(
    expect.arrayContaining(["message.new", "reaction.added"]),
  );
  expect(db.select().from(reactions).all()).toMatchObject([{ messageId: live, userId: ana.user.id }]);

  const cursor = () => db.select().from(conversations).where(eq(conversations.id, chat)).get()?.cursorSeq;
  await expect.poll(cursor).toBe(ben.events.at(-1)?.seq);
});

test("what was sent just before leaving still arrives, then the socket closes", async () => {
  const engine = start();
  await synced();
  const content = { type: "text", text: "On my way" };
  const id = engine.sendMessage({ conversationId: chat, kind: "text", content });
  setAppPhase("background");
  await expect.poll(() => stored(id)?.status).toBe("sent");
  await expect.poll(isConnected).toBe(false);
  setAppPhase("active");
});

test("work in the background opens the socket for as long as it takes", async () => {
  start();
  await synced();
  setAppPhase("background");
  expect(await whileConnected(async () => isConnected())).toBe(true);
  expect(isConnected()).toBe(false);
  setAppPhase("active");
});
