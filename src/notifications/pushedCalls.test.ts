import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Device, logIn, startService } from "../../service/testing/people";
import { clearPersisted, persist } from "../auth/storedSignIn";
import { db } from "../db/connection";
import { kv } from "../db/schema/queues";
import { dropSlot, MAIN_SLOT, newSlot } from "../foundation/accountSlots";
import type { AuthResponse } from "../model/account";
import { setAppPhase } from "../platform/appState.node";
import { callPhone } from "../platform/callNotices.node";
import { notificationPhone } from "../platform/notifications.node";
import type { SyncEngine } from "../sync/engine";
import { setEngineInUse } from "../sync/engineInUse";
import { defineNotificationTask } from "./backgroundTask";
import { clearShownNotifications } from "./clearing";
import { deliverPushes, type Pushes } from "./testing/deliverPushes";

// Ben's phone with the app closed. Ana calls him, and the service's pushes reach it.

const connection = vi.hoisted(() => ({ isOpen: false }));
vi.mock("../sync/connection", async (original) => ({
  ...(await original<typeof import("../sync/connection")>()),
  isConnected: () => connection.isOpen,
}));

let service: Awaited<ReturnType<typeof startService>>;
let ana: Device;
let ben: AuthResponse;
let chat: string;

beforeAll(async () => {
  service = await startService();
  service.service.calls.rooms = null; // nobody here sends sound
  defineNotificationTask();
  setAppPhase("background");
});
afterAll(() => service.close());

let round = 0;
beforeEach(async () => {
  notificationPhone.reset();
  Object.assign(callPhone, { isAllowed: true, rings: 0 });
  callPhone.ringing.clear();
  db.delete(kv).run();
  [ana] = await service.join(`ana${++round}`, `ben${round}`);
  await ana.api.me.update({ displayName: "Ana <3" });
  ben = await logIn(`ben${round}`);
  await persist(ben, MAIN_SLOT);
  chat = (await ana.api.conversations.createDirect(ben.user.id)).id;
});

const call = () => ana.request({ type: "call.start", conversationId: chat, kind: "video" });
const hangUp = () => ana.request({ type: "call.leave", conversationId: chat });
const callNow = () => ana.received("call.state").at(-1)!;

test("a closed app rings, and the caller hears that it does", async () => {
  call();
  await deliver();
  const [[callId, notice]] = callPhone.ringing;
  expect(notice).toMatchObject({ title: "Ana <3", text: "Incoming video call", answer: "Accept" });
  expect(notice.forMs).toBeGreaterThan(30_000);
  expect(callNow()).toMatchObject({ callId, reached: [ben.user.id] });
});

test.each<[what: string, ends: () => unknown]>([
  ["Ana gives up", hangUp],
  ["Ben answers on another device", () => other().request({ type: "call.join", conversationId: chat })],
  ["Ben signs out", clearShownNotifications],
  ["nobody comes", () => service.controls!.clock(46_000)],
])("it stops when %s", async (_, ends) => {
  call();
  await deliver();
  await ends();
  await deliver();
  expect([callPhone.rings, callPhone.ringing.size]).toEqual([1, 0]);
});

test("a ring that comes twice, or after its end, doesn't start over", async () => {
  call();
  const pushes = await deliver();
  callPhone.ringing.clear(); // swiped away
  for (const push of pushes) await notificationPhone.push(push);
  expect(callPhone.rings).toBe(1);
  hangUp();
  call();
  hangUp();
  await deliver((all) => all.toReversed());
  expect([callPhone.rings, callPhone.ringing.size]).toEqual([1, 0]);
});

test("Ben declines without a screen", async () => {
  call();
  await deliver();
  await callPhone.press(callNow().callId, "decline");
  expect(callNow()).toMatchObject({ state: "ended", declined: [ben.user.id] });
});

test("a decline reaches the service also when the connection turns out to be dead", async () => {
  call();
  await deliver();
  connection.isOpen = true;
  setEngineInUse({ rejectCall: () => Promise.reject(new Error("closed")) } as unknown as SyncEngine);
  await callPhone.press(callNow().callId, "decline");
  expect(callNow()).toMatchObject({ state: "ended", declined: [ben.user.id] });
  connection.isOpen = false;
  setEngineInUse(null);
});

test("nobody reads on a locked phone who calls from a locked chat", async () => {
  const value = JSON.stringify({ lockedChats: [chat] });
  db.insert(kv).values({ key: "prefs", value }).run();
  call();
  await deliver();
  const [[, notice]] = callPhone.ringing;
  expect(notice).toMatchObject({ title: "Someone", text: "Incoming video call" });
});

test("where notifications may not ring, one tells of the call until it is over", async () => {
  callPhone.isAllowed = false;
  call();
  await deliver();
  const [{ content }] = notificationPhone.shown;
  expect(content).toMatchObject({
    title: "Incoming video call",
    body: "Ana <3 is calling…",
    channel: "calls",
  });
  hangUp();
  await deliver();
  expect(notificationPhone.shown.map(({ title }) => title)).not.toContain("Incoming video call");
});

test("an account that is put aside doesn't ring, and nobody declines in its name", async () => {
  call();
  await deliver();
  const aside = newSlot();
  await persist(ben, aside);
  await persist(await logIn(`ana${round}`), MAIN_SLOT);
  await callPhone.press(callNow().callId, "decline");
  expect(callNow()).toMatchObject({ state: "ringing", declined: [] });

  hangUp();
  call();
  await deliver();
  expect(callPhone.rings).toBe(1);
  expect(notificationPhone.shown.map(({ content }) => content.body)).toContain(`@ben${round}`);
  await clearPersisted(aside);
  dropSlot(aside);
});

test("nobody signed in, nobody rings", async () => {
  await clearPersisted(MAIN_SLOT);
  call();
  await deliver();
  expect([callPhone.rings, notificationPhone.shown]).toEqual([0, []]);
});

const deliver = (reach?: (pushes: Pushes) => Pushes) => deliverPushes(service, ben.deviceId, reach);

function other(): Device {
  return service.deviceOf(ben);
}
