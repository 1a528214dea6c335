/*
 * Starts one service on a port the system picks and speaks to it over HTTP, as a client would. The
 * tests share that instance, so accounts and invites made by one are still there for the next.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { createService } from "./createService";

const device = { platform: "web", name: "Test", appVersion: "1.7.0" };
let running: Awaited<ReturnType<typeof createService>>;

beforeAll(async () => {
  running = await createService({ port: 0, dataDir: null, test: true, allowsPlaying: true });
});
afterAll(() => running.close());

test("an invite, a name and a password make an account, and each wrong one is refused with its reason", async () => {
  const ana = {
    inviteCode: "bv-play-2345",
    username: "ana",
    password: "password",
    displayName: "Ana",
    device,
  };
  const { token, user } = await post("/auth/register", ana);
  expect(user).toMatchObject({ username: "ana", isAdmin: true });

  const { code } = await post("/invites", {}, token);
  const ben = { ...ana, inviteCode: code, username: "ben" };
  // Tried with the unused code first: the same code works for ben right after, so a refusal over
  // the name must not use up the invite.
  expect(await post("/auth/register", { ...ben, username: "ana" })).toMatchObject({
    error: { code: "username_taken" },
  });
  expect((await post("/auth/register", ben)).user).toMatchObject({ isAdmin: false });
  // The name cleo is free, but ben's account has spent the code.
  expect(await post("/auth/register", { ...ben, username: "cleo" })).toMatchObject({
    error: { code: "invalid_invite" },
  });
  expect(await post("/auth/login", { ...ana, password: "wrong password" })).toMatchObject({
    error: { code: "forbidden" },
  });
});

// The long body is valid JSON of 9,000,002 characters, quotes included, so its size alone has to
// cause the 413.
test.each([
  ["broken JSON", "/auth/login", "{", 400, "bad_request"],
  ["an unknown path", "/nothing", "{}", 404, "not_found"],
  ["an oversized body", "/auth/login", `"${"x".repeat(9_000_000)}"`, 413, "payload_too_large"],
  ["a missing token", "/invites", "{}", 401, "unauthorized"],
])("answers %s with its error record and goes on", async (_, path, body, status, code) => {
  const response = await fetch(`${running.url}/v1${path}`, { method: "POST", body });
  expect([response.status, (await response.json()).error.code]).toEqual([status, code]);
  expect((await fetch(`${running.url}/v1/healthz`)).ok).toBe(true);
});

/**
 * Gives back the body whatever the status, since fetch doesn't reject on a 4xx; refusals can thus
 * be matched by their error record.
 */
async function post(path: string, body: object, token?: string) {
  const response = await fetch(`${running.url}/v1${path}`, {
    method: "POST",
    body: JSON.stringify(body),
    headers: token ? { authorization: `Bearer ${token}` } : {},
  });
  return response.json();
}
