import { sql } from "drizzle-orm";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { markAccountChange } from "../foundation/accountInUse";
import { newSlot, setActiveSlot, slotKey } from "../foundation/accountSlots";
import { ApiError, getApiToken, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { apiUrl, setApiUrl } from "../foundation/serverAddress";
import type { AuthResponse, Me } from "../model/account";
import { secureStore } from "../platform/secureStore";
import { useAskStore } from "../ui/ask";
import { claimLocalData, mustWipe } from "./accounts/dataOwner";
import { runningServices, setRunningServices } from "./accounts/runningServices";
import { useAuthStore } from "./authStore";

const ana = answerFor("ana");
const ben = answerFor("ben");
const otherSlot = newSlot();
const refused = new ApiError(401, "unauthorized", "Sign in again");

beforeEach(async () => {
  vi.restoreAllMocks();
  markAccountChange(false);
  setActiveSlot("main");
  setApiToken(null);
  useAskStore.setState({ asked: [] });
  useAuthStore.setState(useAuthStore.getInitialState(), true);
  vi.spyOn(api.me, "get").mockReturnValue(new Promise(() => {}));
  const signIn = { token: ana.token, deviceId: ana.deviceId, me: JSON.stringify(ana.user) };
  await store({ ...signIn, leaving: null });
});

describe("at the start", () => {
  test.each([
    ["all is there", {}, { status: "signedIn", keepsData: false, token: ana.token }],
    ["there is no token", { token: null }, { status: "signedOut", keepsData: false, token: null }],
    ["the user is missing", { me: null }, { status: "signedOut", keepsData: true, token: null }],
    ["the user is damaged", { me: '{"id":' }, { status: "signedOut", keepsData: true, token: null }],
  ])("when %s", async (_name, entries, state) => {
    await store(entries);
    await useAuthStore.getState().hydrate();
    expect(useAuthStore.getState()).toMatchObject(state);
    expect(getApiToken()).toBe(state.token);
  });

  test("a secure store that fails costs the account nothing", async () => {
    const { db, close } = openDatabase(":memory:");
    claimLocalData(db, ana.user.id);
    const failing = vi.spyOn(secureStore, "get").mockRejectedValue(new Error("Key store busy"));
    await useAuthStore.getState().hydrate();
    failing.mockRestore();
    expect(useAuthStore.getState()).toMatchObject({ status: "signedOut", keepsData: true });
    expect(mustWipe(db, useAuthStore.getState())).toBe(false);

    // Somebody else may not see her chats; she herself finds them again.
    expect(mustWipe(db, { ...useAuthStore.getState(), status: "signedIn", me: ben.user })).toBe(true);
    await useAuthStore.getState().hydrate();
    expect(useAuthStore.getState().me).toEqual(ana.user);
    expect(mustWipe(db, useAuthStore.getState())).toBe(false);

    const changes = () => db.get(sql`select total_changes()`);
    const before = changes();
    claimLocalData(db, ana.user.id);
    expect(changes()).toEqual(before); // a full phone can't write, but starts
    close();
  });
});

describe("asking the service about the user", () => {
  test.each([
    ["refuses the token", refused, "signedOut"],
    ["is broken", new ApiError(500, "internal", "Oops"), "signedIn"],
    ["forbids it", new ApiError(403, "forbidden", "No"), "signedIn"],
    ["cannot be reached", new ApiError(0, "network", "Offline"), "signedIn"],
  ])("when it %s", async (_name, failure, status) => {
    await useAuthStore.getState().hydrate();
    const logout = vi.spyOn(api.auth, "logout");
    vi.mocked(api.me.get).mockRejectedValue(failure);
    await useAuthStore.getState().refreshMe();
    expect(useAuthStore.getState().status).toBe(status);
    expect(await stored("token")).toBe(status === "signedIn" ? ana.token : null);
    const told = useAskStore.getState().asked.map(({ question }) => question.title);
    expect(told).toEqual(status === "signedIn" ? [] : [refused.message]);
    expect(logout).not.toHaveBeenCalled();
  });
});

test.each([undefined, { hello: "guest" }])(
  "%o in the service's place signs nobody in or out",
  async (page) => {
    await useAuthStore.getState().hydrate();
    vi.mocked(api.me.get).mockResolvedValue(page as unknown as Me);
    await useAuthStore.getState().refreshMe();
    expect(useAuthStore.getState().me).toEqual(ana.user);

    vi.spyOn(api.auth, "login").mockResolvedValue(page as unknown as AuthResponse);
    await expect(useAuthStore.getState().login({ username: "ben", password: "12345678" })).rejects.toThrow(
      "That address did not answer like a Tolvex server",
    );
    expect(await stored("token")).toBe(ana.token);
  },
);

test("somebody else's record is nobody's sign-in", async () => {
  vi.mocked(api.me.get).mockResolvedValue(ben.user);
  await useAuthStore.getState().hydrate();
  await useAuthStore.getState().refreshMe();
  expect(useAuthStore.getState()).toMatchObject({ status: "signedIn", token: ana.token, me: ana.user });
  expect(await stored("me")).toBe(JSON.stringify(ana.user));
});

describe("an answer that comes too late", () => {
  test.each([
    ["the user's record", ana.user],
    ["a refusal", refused],
  ])("leaves the next account alone: %s", async (_name, answer) => {
    await useAuthStore.getState().hydrate();
    const pending = Promise.withResolvers<Me>();
    vi.mocked(api.me.get).mockReturnValue(pending.promise);
    const asking = useAuthStore.getState().refreshMe();

    await changeToBen();
    if (answer instanceof Error) pending.reject(answer);
    else pending.resolve(answer);
    await asking;
    expect(await storedSignIn(otherSlot)).toEqual([ben.token, ben.deviceId, JSON.stringify(ben.user)]);
    expect(useAuthStore.getState().me).toEqual(ana.user);
  });

  test("leaves the next account alone: a sign-in", async () => {
    await store({ token: null });
    await useAuthStore.getState().hydrate();
    const pending = Promise.withResolvers<AuthResponse>();
    vi.spyOn(api.auth, "login").mockReturnValue(pending.promise);
    const signingIn = useAuthStore.getState().login({ username: "ana", password: "12345678" });

    await changeToBen();
    pending.resolve(ana);
    await expect(signingIn).rejects.toThrow();
    expect(await storedSignIn(otherSlot)).toEqual([ben.token, ben.deviceId, JSON.stringify(ben.user)]);
    expect(useAuthStore.getState().status).toBe("signedOut");
  });

  test("signs nobody in at another server than the one that gave it", async () => {
    await store({ token: null });
    await useAuthStore.getState().hydrate();
    const pending = Promise.withResolvers<AuthResponse>();
    vi.spyOn(api.auth, "login").mockReturnValue(pending.promise);
    const signingIn = useAuthStore.getState().login({ username: "ana", password: "12345678" });

    await setApiUrl("https://friends.example");
    pending.resolve(ana);
    await expect(signingIn).rejects.toThrow();
    expect([useAuthStore.getState().status, await stored("token")]).toEqual(["signedOut", null]);
    await setApiUrl(null);
  });

  test("does not undo what the person changed meanwhile", async () => {
    await useAuthStore.getState().hydrate();
    const pending = Promise.withResolvers<Me>();
    const renamed = { ...ana.user, displayName: "Ana F." };
    vi.mocked(api.me.get).mockReturnValueOnce(pending.promise).mockResolvedValueOnce(renamed);
    const asking = useAuthStore.getState().refreshMe();
    useAuthStore.getState().setMe(renamed);

    pending.resolve(ana.user);
    await asking;
    expect(useAuthStore.getState().me).toEqual(renamed);
    expect(await stored("me")).toBe(JSON.stringify(renamed));
  });

  test("does not sign out whoever signed in after a sign-out", async () => {
    await useAuthStore.getState().hydrate();
    const pending = Promise.withResolvers<Me>();
    vi.mocked(api.me.get).mockReturnValue(pending.promise);
    const asking = useAuthStore.getState().refreshMe();
    vi.spyOn(api.auth, "logout").mockResolvedValue();
    await useAuthStore.getState().logout();
    vi.spyOn(api.auth, "login").mockResolvedValue(ben);
    await useAuthStore.getState().login({ username: "ben", password: "12345678" });

    pending.reject(refused);
    await asking;
    expect(useAuthStore.getState()).toMatchObject({ status: "signedIn", me: ben.user });
    expect(await stored("token")).toBe(ben.token);
  });
});

describe("signing out", () => {
  test("stops the shares started here with the old token, and waits 8 seconds at most", async () => {
    await useAuthStore.getState().hydrate();
    setRunningServices({ ...runningServices(), stopSharing: () => ["chat"] });
    const stop = vi.spyOn(api.conversations, "stopLiveLocation").mockRejectedValue(refused);
    const logout = vi.spyOn(api.auth, "logout").mockReturnValue(new Promise(() => {}));

    vi.useFakeTimers();
    const leaving = useAuthStore.getState().logout();
    await vi.advanceTimersByTimeAsync(7999);
    expect(useAuthStore.getState().status).toBe("signedIn");
    await vi.advanceTimersByTimeAsync(1);
    vi.useRealTimers();
    await leaving;
    expect(stop).toHaveBeenCalledWith("chat", { token: ana.token, server: apiUrl() });
    expect(logout).toHaveBeenCalledWith(ana.token, apiUrl());
    expect(useAuthStore.getState()).toMatchObject({ status: "signedOut", token: null, me: null });
    expect(await storedSignIn("main")).toEqual([null, null, null]);
  });

  test("needs no reason, also where the service refuses the token before it has answered", async () => {
    await useAuthStore.getState().hydrate();
    const { promise, resolve } = Promise.withResolvers<void>();
    vi.spyOn(api.auth, "logout").mockReturnValue(promise);
    const leaving = useAuthStore.getState().logout();
    vi.mocked(api.me.get).mockRejectedValue(refused);
    await useAuthStore.getState().refreshMe();
    expect(useAuthStore.getState().status).toBe("signedOut");
    expect(useAskStore.getState().asked).toEqual([]);
    resolve();
    await leaving;
  });

  test("first saves the message keys that only this phone has, if need be at a second try, and leaves its call", async () => {
    await useAuthStore.getState().hydrate();
    const steps: string[] = [];
    const takes = (step: string) => async () => {
      await Promise.resolve();
      steps.push(step);
    };
    const backUpKeys = vi.fn(takes("keys saved")).mockRejectedValueOnce(new Error("Bad gateway"));
    setRunningServices({ backUpKeys, leaveCall: takes("call left") });
    vi.spyOn(api.auth, "logout").mockImplementation(async () => void steps.push("signed out"));
    await useAuthStore.getState().logout();
    expect(steps).toEqual(["call left", "keys saved", "signed out"]);
  });
});

test("a sign-in by another device stands although its keys could not be restored", async () => {
  await store({ token: null });
  await useAuthStore.getState().hydrate();
  const linking = useAuthStore.getState().linked(ben, async () => {
    expect(getApiToken()).toBe(ben.token);
    expect(useAuthStore.getState()).toMatchObject({ status: "signedOut", me: ben.user });
    throw new Error("No keys");
  });
  await expect(linking).rejects.toThrow("No keys");
  expect(useAuthStore.getState().status).toBe("signedIn");
  expect(await stored("token")).toBe(ben.token);
});

test("a sign-in by another device that cannot be stored leaves nobody signed in", async () => {
  await store({ token: null });
  await useAuthStore.getState().hydrate();
  vi.spyOn(secureStore, "set").mockRejectedValue(new Error("Key store busy"));
  await expect(useAuthStore.getState().linked(ben, async () => {})).rejects.toThrow("Key store busy");
  expect(useAuthStore.getState()).toMatchObject({ status: "signedOut", token: null, me: null });
  expect(getApiToken()).toBeNull();
});

function answerFor(username: string): AuthResponse {
  const user = { id: `id-${username}`, username, displayName: username } as Me;
  return { token: `token-${username}`, deviceId: `device-${username}`, user };
}

async function store(entries: Record<string, string | null>, slot = "main") {
  for (const [name, value] of Object.entries(entries)) {
    if (value === null) await secureStore.delete(slotKey(name, slot));
    else await secureStore.set(slotKey(name, slot), value);
  }
}

/** As a change of accounts leaves things just before the app restarts. */
async function changeToBen() {
  await store({ token: ben.token, deviceId: ben.deviceId, me: JSON.stringify(ben.user) }, otherSlot);
  markAccountChange(true);
  setActiveSlot(otherSlot);
}

function stored(name: string, slot = "main") {
  return secureStore.get(slotKey(name, slot));
}

function storedSignIn(slot: string) {
  return Promise.all(["token", "deviceId", "me"].map((name) => stored(name, slot)));
}
