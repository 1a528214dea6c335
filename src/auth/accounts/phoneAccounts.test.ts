/*
 * Tests listing, adding, switching and removing accounts, with the restart mocked and the running
 * services replaced by functions that write to `steps`. Each step notes the slot active at that
 * moment, so one list shows both the order of the work and the side of the switch on which it
 * happened. Slots, the mark of an account change, the auth store and the API token are shared by
 * the modules under test, so `beforeEach` sets them anew: ana signed in at main, and no other
 * slot.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { db } from "../../db/connection";
import { messages } from "../../db/schema/chats";
import { accountInUse, markAccountChange } from "../../foundation/accountInUse";
import {
  activeSlot,
  allSlots,
  dropSlot,
  newSlot,
  setActiveSlot,
  slotKey,
} from "../../foundation/accountSlots";
import { setApiToken } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { startAnsweringServer } from "../../foundation/testing/answeringServer";
import { foldersOf } from "../../media-pipeline/accountFolders";
import type { Me } from "../../model/account";
import { fileStore } from "../../platform/fileStore";
import { restartApp } from "../../platform/restart";
import { secureStore } from "../../platform/secureStore";
import { useAskStore } from "../../ui/ask";
import { useAuthStore } from "../authStore";
import { addAccount, canAddAccount, openInAccount, phoneAccounts, removeAccount } from "./phoneAccounts";
import { setRunningServices } from "./runningServices";
import { switchAccount, takeSwitchIntent } from "./switchAccount";

// Vitest moves this call above the imports, so the modules under test get the mocked restart as
// well.
vi.mock("../../platform/restart", () => ({ restartApp: vi.fn(async () => {}) }));

const ana = { id: "ana" } as Me;
/**
 * Filled in order of execution and compared as a whole, so a step too many fails a test too.
 */
let steps: string[];
let isInCall: boolean;

beforeEach(async () => {
  vi.restoreAllMocks();
  markAccountChange(false);
  setActiveSlot("main");
  for (const slot of allSlots()) dropSlot(slot);
  await signInAt("main", "ana");
  useAuthStore.setState({ status: "signedIn", token: "token-ana", deviceId: "device", me: ana });
  setApiToken("token-ana");

  steps = [];
  isInCall = false;
  // `activeSlot()` is read when the step runs, not when it is set up here.
  const note = (step: string) => () => void steps.push(`${step} in ${activeSlot()}`);
  setRunningServices({
    stopSharing: () => ["chat"],
    isInCall: () => isInCall,
    stopLocationUpdates: async () => note("stop location")(),
    // Names the slots that are left, which shows whether a removed slot was dropped before the
    // reminders were looked through.
    cancelStrayReminders: async () => void steps.push(`cancel reminders with ${allSlots()} left`),
    stopEngine: note("stop engine"),
    startEngine: note("start engine"),
    clearNotifications: async () => note("clear notifications")(),
  });
  vi.spyOn(api.me, "updateCurrentDevice").mockImplementation(async ({ parked }) =>
    note(parked ? "park" : "return")(),
  );
  vi.spyOn(api.conversations, "stopLiveLocation").mockImplementation(async (id) => note(`leave ${id}`)());
  // Also clears the calls counted so far and any failing restart set by an earlier test.
  vi.mocked(restartApp)
    .mockReset()
    .mockImplementation(async () => note("restart")());
});

describe("changing accounts", () => {
  test("stops everything in the old account, then restarts in the other one", async () => {
    const slot = await signedInSlot("ben");
    await openInAccount("ben", "chat-of-ben");
    // All the steps but the last see main: the active slot changes only once the old account has
    // been put to rest, right before the restart.
    expect(steps).toEqual([
      "park in main",
      "leave chat in main",
      "stop location in main",
      "stop engine in main",
      "clear notifications in main",
      `restart in ${slot}`,
    ]);
    // Taking the intent uses it up, so the second call gets null and the chat is not opened twice.
    expect([takeSwitchIntent(), takeSwitchIntent()]).toEqual([{ conversationId: "chat-of-ben" }, null]);
  });

  test("gives messages some time to go, then tells how many stay behind", async () => {
    const slot = await signedInSlot("ben");
    const message = {
      conversationId: "chat",
      senderId: "ana",
      kind: "text",
      content: {},
      clientTs: 1,
    } as const;
    db.insert(messages)
      .values({ ...message, id: "waits", status: "pending" })
      .run();
    // This delivery never ends, so only the time limit can move the switch on.
    setRunningServices({ delivered: () => new Promise(() => {}) });
    vi.useFakeTimers();
    const change = switchAccount(slot);
    await vi.advanceTimersByTimeAsync(5000);
    vi.useRealTimers();
    // While the question is open the old account is still the active one.
    expect(activeSlot()).toBe("main");
    const [{ question, answer }] = useAskStore.getState().asked;
    expect(question.title).toContain("1 message hasn't been sent yet.");
    answer("ok");
    await change;
    expect(activeSlot()).toBe(slot);
    // The database is shared with the tests below, where a pending message would count as unsent
    // again.
    db.delete(messages).run();
  });

  test("goes on with the old account when the app cannot restart", async () => {
    const slot = await signedInSlot("ben");
    // Taken before the switch, this handle shows what work begun under the old account sees: not
    // current during the tries, and current again once the switch is given up.
    const work = accountInUse();
    // A set folds equal values, so two entries after eight tries mean that each try saw the same
    // slot and the same state.
    const seen = new Set<unknown>();
    vi.mocked(restartApp).mockImplementation(async () => {
      seen.add(activeSlot()).add(work.isCurrent());
      throw new Error("Not now");
    });
    vi.useFakeTimers();
    // The expectation is attached before the timers run; otherwise the rejection would come while
    // nothing handles it.
    const change = expect(switchAccount(slot, { conversationId: "chat" })).rejects.toThrow(
      "could not start again",
    );
    await vi.runAllTimersAsync();
    vi.useRealTimers();
    await change;
    expect(restartApp).toHaveBeenCalledTimes(8);
    expect([...seen]).toEqual([slot, false]);
    // On the way back the engine runs again before the server is told that the device has
    // returned.
    expect(steps.slice(-2)).toEqual(["start engine in main", "return in main"]);
    expect([work.isCurrent(), takeSwitchIntent()]).toEqual([true, null]);
  });

  test("goes one way at a time, whoever else is tapped", async () => {
    const [ben, cleo] = [await signedInSlot("ben"), await signedInSlot("cleo")];
    // With a restart that fails, the first switch goes through its tries and back, which leaves
    // time for the second to interfere.
    vi.mocked(restartApp).mockRejectedValue(new Error("Not now"));
    vi.useFakeTimers();
    const changes = Promise.allSettled([switchAccount(ben), switchAccount(cleo)]);
    await vi.advanceTimersByTimeAsync(1000);
    // A second into the tries for ben, the tap on cleo has not changed the target.
    expect(activeSlot()).toBe(ben);
    await vi.runAllTimersAsync();
    vi.useRealTimers();
    expect(await changes).toMatchObject([{ status: "rejected" }, { status: "rejected" }]);
    expect([activeSlot(), accountInUse().isCurrent()]).toEqual(["main", true]);
    // One start means one way back: the second switch was turned down before it had stopped
    // anything.
    expect(steps.filter((step) => step.startsWith("start engine"))).toEqual(["start engine in main"]);
  });

  test("keeps the new slot when the accounts are listed on the way there", async () => {
    // At this point main is still active and the new slot has nobody signed in, which is just what
    // `phoneAccounts` clears away. Its `isCurrent` check has to spare the slot.
    setRunningServices({ stopLocationUpdates: async () => void (await phoneAccounts()) });
    await addAccount();
    expect([activeSlot(), allSlots()]).toEqual([expect.not.stringMatching("main"), ["main", activeSlot()]]);
  });

  test("is refused during a call, and to a slot that is gone", async () => {
    await expect(switchAccount("gone")).rejects.toThrow("no longer on this phone");
    const slot = await signedInSlot("ben");
    isInCall = true;
    await expect(switchAccount(slot)).rejects.toThrow("Finish the call");
    await expect(addAccount()).rejects.toThrow("Finish the call");
    // The call is still on, but neither of these is a change: main is already in use, and nobody
    // has no slot here. Both end quietly, without a step.
    await switchAccount("main");
    await openInAccount("nobody");
    expect(steps).toEqual([]);
  });
});

describe("the accounts on this phone", () => {
  test("lose slots where nobody signed in, but none that cannot be read", async () => {
    const empty = newSlot();
    fileStore.copy(await aFile(), `${foldersOf(empty).opened}/photo.jpg`);
    const locked = await signedInSlot("ben");
    // Kept from before the spy, since `secureStore.get` inside the mock would call the mock
    // itself.
    const read = secureStore.get;
    vi.spyOn(secureStore, "get").mockImplementation((key) =>
      key.includes(locked) ? Promise.reject(new Error("Key store busy")) : read(key),
    );
    // The slot that cannot be read is not listed, but it remains among the slots below, as its
    // account may be readable later.
    expect(await phoneAccounts()).toEqual([{ slot: "main", me: ana, active: true }]);
    expect(allSlots()).toEqual(["main", locked]);
    expect(fileStore.list(foldersOf(empty).opened)).toEqual([]);
  });

  test("have room for a third, and for one in place of the first", async () => {
    const ben = await signedInSlot("ben");
    await signedInSlot("cleo");
    // Main, ben and cleo fill all three places, and each has somebody signed in.
    expect(canAddAccount(await phoneAccounts())).toBe(false);
    await expect(addAccount()).rejects.toThrow("No room for another account");

    // The account in use cannot be removed, so ben has to be active before main can go.
    setActiveSlot(ben);
    await removeAccount("main");
    expect(canAddAccount(await phoneAccounts())).toBe(true);
    await addAccount();
    // The emptied main slot is taken again, with no fourth slot made.
    expect([activeSlot(), allSlots().length]).toEqual(["main", 3]);
  });

  test("go with a sign-out at their own server, and with all that was stored", async () => {
    await expect(removeAccount("main")).rejects.toThrow("from Settings");
    const server = await startAnsweringServer();
    const slot = await signedInSlot("ben");
    // The slot's own address has to be used for the logout, not that of the account in use.
    await secureStore.set(slotKey("apiUrl", slot), server.url);
    // This file belongs to main and its copy to the slot being removed. Afterwards the copy must
    // be gone and the original must still have its one byte.
    const kept = await aFile();
    fileStore.copy(kept, `${foldersOf(slot).outbox}/photo.jpg`);
    await removeAccount(slot);
    server.close();
    expect(server.seen).toMatchObject([{ path: "/v1/auth/logout", authorization: "Bearer token-ben" }]);
    expect(await secureStore.get(slotKey("token", slot))).toBeNull();
    expect(fileStore.list(foldersOf(slot).outbox)).toEqual([]);
    expect(fileStore.size(kept)).toBe(1);
    expect(allSlots()).toEqual(["main"]);
    // The removed account was not running, so no engine is stopped and nothing restarts.
    expect(steps).toEqual(["cancel reminders with main left"]);
  });
});

/**
 * The stored user keeps `phoneAccounts` from clearing the slot away as empty.
 */
async function signedInSlot(id: string) {
  const slot = newSlot();
  await signInAt(slot, id);
  return slot;
}

async function signInAt(slot: string, id: string) {
  await secureStore.set(slotKey("token", slot), `token-${id}`);
  await secureStore.set(slotKey("me", slot), JSON.stringify({ id }));
  await secureStore.set(slotKey("apiUrl", slot), "http://127.0.0.1:1"); // nobody answers there
}

/** One of the account in use. */
async function aFile() {
  const place = `${foldersOf("main").outbox}/own.jpg`;
  const file = await fileStore.write(place);
  await file.append(Uint8Array.of(1));
  // The file holds a single byte, which is the size that the removal test checks for.
  await file.finish();
  return place;
}
