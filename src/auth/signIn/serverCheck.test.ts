/*
 * Feeds checkServer a row of wrong answers, one right one and an address where nothing listens.
 * Wrong answers share one message, while a failed connection is an ApiError with the code
 * "network".
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startAnsweringServer } from "../../foundation/testing/answeringServer";
import { checkServer } from "./serverCheck";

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

test("a service is taken, a closed port is not", async () => {
  server.answer({ status: 200, body: { ok: true } });
  await expect(checkServer(server.url)).resolves.toBeUndefined();
  // For arrays toMatchObject compares the length too: exactly one request, and without a token.
  expect(server.seen).toMatchObject([{ method: "GET", path: "/v1/healthz", authorization: undefined }]);
  await expect(checkServer("http://127.0.0.1:9")).rejects.toMatchObject({ code: "network" });
});
