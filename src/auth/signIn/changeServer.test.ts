/*
 * Runs checkServer and changeServer against a local server whose answer the test picks. The first
 * cases pin down which answers are refused, the next what becomes of a stored token when the
 * address changes, and the last what the check sends and how a failed connection differs from a
 * wrong answer. One server serves the whole file, so a test sets its answer before it calls.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { slotKey } from "../../foundation/accountSlots";
import { apiUrl } from "../../foundation/serverAddress";
import { startAnsweringServer } from "../../foundation/testing/answeringServer";
import { secureStore } from "../../platform/secureStore";
import { changeServer, checkServer } from "./changeServer";

const strange = "That address did not answer like a Tolvex server";
let server: Awaited<ReturnType<typeof startAnsweringServer>>;
beforeAll(async () => {
  server = await startAnsweringServer();
});
afterAll(() => server.close());

test.each([
  [{ status: 200, body: { ok: false } }],
  [{ status: 200, body: { ok: "yes" } }],
  [{ status: 500, body: { ok: true } }],
  [{ status: 200, body: "<h1>Welcome to our hotel</h1>" }],
  [{ status: 200, body: "null" }],
])("%o is not the answer of a service", async (answer) => {
  server.answer(answer);
  await expect(checkServer(server.url)).rejects.toThrow(strange);
});

test("a sign-in that nobody could read stays with its server", async () => {
  const token = () => secureStore.get(slotKey("token"));
  await secureStore.set(slotKey("token"), "of the old server");
  server.answer({ status: 500 });
  // The check runs before the clearing, so a refused address leaves the token where it was.
  await expect(changeServer(server.url)).rejects.toThrow(strange);
  expect(await token()).toBe("of the old server");
  server.answer({ status: 200, body: { ok: true } });
  await changeServer(server.url);
  expect([await token(), apiUrl()]).toEqual([null, server.url]);

  await secureStore.set(slotKey("token"), "of this server");
  // The address is in use by now, so the comparison with apiUrl() skips the clearing and the new
  // token survives.
  await changeServer(server.url);
  expect(await token()).toBe("of this server");
});

test("a service is taken, a closed port is not", async () => {
  server.answer({ status: 200, body: { ok: true } });
  await expect(checkServer(server.url)).resolves.toBeUndefined();
  expect(server.seen).toMatchObject([{ method: "GET", path: "/v1/healthz", authorization: undefined }]);
  await expect(checkServer("http://127.0.0.1:9")).rejects.toMatchObject({ code: "network" });
});
