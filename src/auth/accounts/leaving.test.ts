/*
 * Runs `leaveService` and `settleLeavings` against a local server that records the requests it
 * gets, and looks at the stored entry that says what is still owed. The tests cover the order of
 * work around a sign-out, which answers count as heard, and when a further try is made. The token
 * set with `setApiToken` matters, because an entry for the token in use is dropped and not sent.
 */
import { expect, test, vi } from "vitest";
import { setApiToken } from "../../foundation/api";
import { secureStorage } from "../../foundation/secureStorage";
import { startAnsweringServer } from "../../foundation/testing/answeringServer";
import { leaveService, settleLeavings } from "./leaving";

test("the token stays good for what has to be done before the sign-out", async () => {
  const server = await startAnsweringServer();
  const savingKeys = Promise.withResolvers<void>();
  const leaving = { server: server.url, chats: [], signsOut: true };
  const signingOut = leaveService("token", leaving, savingKeys.promise);
  // The entry is stored before any request goes out. Waiting for it makes sure that
  // `settleLeavings` finds something to pass over.
  await vi.waitFor(async () => expect(await secureStorage.get("brevanost.leaving")).not.toBeNull());
  await settleLeavings(); // the network has come back
  // The token is still in hand, so its entry was skipped. A logout now would end the token while
  // the keys are still being saved with it.
  expect(server.seen).toEqual([]);
  savingKeys.resolve();
  await signingOut;
  expect(server.seen).toHaveLength(1);
  server.close();
});

test("what has to be done before the sign-out is waited for, also when a share could not be ended", async () => {
  const server = await startAnsweringServer();
  server.answer({ status: 502, body: "" });
  const savingKeys = Promise.withResolvers<void>();
  const leaving = { server: server.url, chats: ["walk"], signsOut: true };
  let isOver = false;
  // The flag is set only on a rejection, so the last check proves both that the call waited and
  // that the failure still reaches the caller.
  const signingOut = leaveService("token", leaving, savingKeys.promise).catch(() => {
    isOver = true; // and the caller deletes the keys
  });
  await vi.waitFor(() => expect(server.seen).toHaveLength(1));
  // Time enough for the 502 to come through, which on its own must not end the call.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(isOver).toBe(false);
  savingKeys.resolve();
  await signingOut;
  expect(isOver).toBe(true);
  server.close();
});

test("whoever is still signed in after a sign-out that broke off stays so", async () => {
  const server = await startAnsweringServer();
  server.answer({ status: 502, body: "" });
  const leaving = { server: server.url, chats: [], signsOut: true };
  // With no shares to end, it is the logout that gets the 502, and the entry stays stored.
  await expect(leaveService("token", leaving)).rejects.toThrow();
  setApiToken("token");
  // `answer` also starts `seen` afresh, so the failed logout above is not in the list checked
  // below.
  server.answer({ status: 204 });
  await settleLeavings();
  // Were the entry only skipped and not deleted, this second round would send it, as its token is
  // no longer the one in use.
  setApiToken("another");
  await settleLeavings();
  expect(server.seen).toEqual([]);
  server.close();
});

test("what a service could not hear at a sign-out is owed until it has heard it, and then forgotten", async () => {
  const server = await startAnsweringServer();
  const owed = () => secureStorage.get("brevanost.leaving");
  const refusal = (status: number, code: string) => ({ status, body: { error: { code, message: "" } } });

  server.answer({ status: 502, body: "<h1>Bad gateway</h1>" });
  await expect(
    leaveService("token", { server: server.url, chats: ["walk"], signsOut: true }),
  ).rejects.toThrow();
  expect(server.seen).toHaveLength(1); // with the token gone, nobody could end the share

  // Both statuses lie between 400 and 499, yet neither settles the debt: the first body is not the
  // service's own, and `rate_limited` only means later.
  for (const later of [
    { status: 404, body: "<h1>Log in to this network</h1>" },
    refusal(429, "rate_limited"),
  ]) {
    server.answer(later);
    await settleLeavings();
    expect(await owed()).toContain("token");
  }

  setApiToken("another");
  // `not_found` in the service's own words counts as heard, since the share is over either way. So
  // the logout follows and gets the 204.
  server.answer(refusal(404, "not_found"), { status: 204 });
  await settleLeavings();
  const authorization = "Bearer token";
  expect(server.seen).toMatchObject([
    { method: "DELETE", path: "/v1/conversations/walk/live-location", authorization },
    { method: "POST", path: "/v1/auth/logout", authorization },
  ]);
  expect(await owed()).toBeNull();
  server.close();
});

test("what is owed is tried again by and by, though nothing tells that the service can be reached", async () => {
  const server = await startAnsweringServer();
  server.answer({ status: 502, body: "" });
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const leaving = { server: server.url, chats: ["walk"], signsOut: false };
  await expect(leaveService("token", leaving)).rejects.toThrow();
  // The 502 makes the first planned try fail, so the second pass shows that a failed try plans
  // another.
  for (const status of [502, 204]) {
    server.answer({ status, body: "" });
    const seenInTime = () => {
      // One step is the full pause between tries. It is repeated at each poll because the next
      // timer is set only once the request before it has failed, which takes real time.
      vi.advanceTimersByTime(60_000);
      return server.seen.length;
    };
    await expect.poll(seenInTime).toBeGreaterThan(0);
  }
  vi.useRealTimers();
  await expect.poll(() => secureStorage.get("brevanost.leaving")).toBeNull();
  server.close();
});
