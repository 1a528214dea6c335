/*
 * Sends real requests through apiFetch and the endpoint functions to a local server, which answers
 * as each test tells it and records what it has seen. Token, address and answer are module or
 * server state shared by the tests, so they are set again before each one. The tests cover what is
 * sent, how failures become an ApiError, and what happens when the stored address cannot be read.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { secureStore } from "../platform/secureStore";
import { type ApiError, apiFetch, setApiToken } from "./api";
import { api } from "./endpoints";
import { setLanguage } from "./i18n";
import { apiUrl, loadApiUrl, setApiUrl } from "./serverAddress";
import { startAnsweringServer } from "./testing/answeringServer";
import { nested, readJsonAsPhonesDo } from "./testing/phoneJson";

let server: Awaited<ReturnType<typeof startAnsweringServer>>;

beforeAll(async () => {
  server = await startAnsweringServer();
});
afterAll(() => server.close());
beforeEach(async () => {
  server.answer({ status: 204 });
  setApiToken("mine");
  await setApiUrl(server.url);
});

describe("apiFetch", () => {
  // Absent and null differ: without a token option apiFetch takes the stored one, while null
  // leaves the authorization header out.
  test.each([
    ["the signed-in user's", {}, "Bearer mine"],
    ["the one it is handed", { token: "other" }, "Bearer other"],
    ["none for null", { token: null }, undefined],
  ])("sends a token: %s", async (_name, options, authorization) => {
    await apiFetch("/me", options);
    expect(server.seen).toEqual([{ method: "GET", path: "/v1/me", authorization, body: undefined }]);
  });

  test("answers a page in which one message is nested too deeply for a phone", async () => {
    const phone = readJsonAsPhonesDo();
    server.answer({ status: 200, body: `{"messages":[{"y":${nested(600)}},{"text":"After it"}]}` });
    // The phone's way of reading JSON is undone as soon as the request settles, even if it fails,
    // so that it cannot reach the assertion or later tests.
    const page = await apiFetch("/page").finally(() => phone.mockRestore());
    expect(page).toMatchObject({ messages: [{}, { text: "After it" }] });
  });

  const refused = { error: { code: "conflict", message: "Taken", details: [1] } };
  // The error object in the body supplies code, message and details. Where it is missing, as in a
  // page of HTML, the code becomes "internal". That is why the hotel's 401 is no auth error while
  // the service's own 401 is one.
  test.each([
    [409, refused, { status: 409, code: "conflict", message: "Taken", details: [1] }],
    [
      401,
      { error: { code: "unauthorized" } },
      { code: "unauthorized", message: "La solicitud falló (401)", isAuthError: true },
    ],
    [401, "<h1>Sign in to our hotel</h1>", { status: 401, isAuthError: false }],
    [502, "<h1>Bad gateway</h1>", { status: 502, code: "internal", message: "La solicitud falló (502)" }],
    [500, null, { status: 500, code: "internal" }],
  ])("turns a %i answer into an error", async (status, body, error) => {
    // Another language than English shows that the fallback message is translated. A message from
    // the service is passed on as it came, like "Taken".
    setLanguage("es");
    server.answer({ status, body });
    await expect(apiFetch("/me")).rejects.toMatchObject({ name: "ApiError", ...error });
    setLanguage("en");
  });

  test("counts a lost connection and a cancelled request as the network's fault", async () => {
    // A signal that is already aborted makes fetch reject, and apiFetch turns any rejection there
    // into status 0, the same as for a refused connection.
    const cancelled = apiFetch("/me", { signal: AbortSignal.abort() });
    await expect(cancelled).rejects.toMatchObject({ status: 0, code: "network" });
    await setApiUrl("http://127.0.0.1:1");
    await expect(apiFetch("/me")).rejects.toMatchObject({ status: 0, code: "network" });
  });

  test.each(["before its answer", "within its answer"] as const)(
    "gives up on a server that falls silent %s",
    async (stops) => {
      server.answer({ status: 200, body: { id: "me" }, stops });
      // One time limit covers both the fetch and the reading of the body. In the second case the
      // headers may have arrived, yet the text never completes, and the same signal ends the wait.
      const request = apiFetch("/me", { timeLimitMs: 100 });
      await expect(request).rejects.toMatchObject({ status: 0, code: "network" });
    },
  );
});

describe("a server address that cannot be read", () => {
  test("sends no token to another server, and heals by itself", async () => {
    vi.resetModules(); // as after a start
    // After the reset these imports are new instances, apart from those at the top of the file.
    // The address has to be stored in, and the failure planted on, the secureStore that the new
    // serverAddress uses.
    const restarted = await import("./api");
    const { loadApiUrl } = await import("./serverAddress");
    const { secureStore } = await import("../platform/secureStore");
    await secureStore.set("brevanost.apiUrl", server.url);
    // Without a replacement the spy still lets each request through and only records its address.
    const sent = vi.spyOn(globalThis, "fetch");
    const read = vi.spyOn(secureStore, "get").mockRejectedValue(new Error("Key store busy"));

    restarted.setApiToken("mine");
    await loadApiUrl();
    const failure: ApiError = await restarted.apiFetch("/me").catch((error) => error);
    expect(failure).toMatchObject({ status: 0, code: "network" });
    // Names under .invalid are reserved and never resolve, so the request fails before the token
    // can reach a server.
    expect(sent.mock.calls.map(([url]) => new URL(String(url)).hostname)).toEqual([
      "address-unreadable.invalid",
    ]);

    read.mockRestore();
    // Nothing calls loadApiUrl here: apiFetch does so itself while the address is not known. The
    // one request seen is this one; the failed one never arrived.
    await restarted.apiFetch("/me");
    expect(server.seen).toHaveLength(1);
  });

  test("keeps the address that was read before", async () => {
    // The address was set before the test, so a failing read has something to fall back on.
    const read = vi.spyOn(secureStore, "get").mockRejectedValue(new Error("Key store busy"));
    expect(await loadApiUrl()).toBe(server.url);
    read.mockRestore();
    expect(apiUrl()).toBe(server.url);
  });
});

// An empty text, an empty list, a false flag and an offset of 0 are left out of the request. A
// beforeSeq of 0 is sent, since it is a position in the chat and not the lack of one.
test.each([
  [() => api.invites.create(""), "POST /v1/invites", {}],
  [() => api.keys.backup(""), "GET /v1/keys/backup", undefined],
  [() => api.keys.backup("a&b"), "GET /v1/keys/backup?cursor=a%26b", undefined],
  [() => api.gifs.list({ q: "", offset: 0 }), "GET /v1/gifs", undefined],
  [() => api.gifs.list({ q: "ñ", lang: "es" }), "GET /v1/gifs?q=%C3%B1&lang=es", undefined],
  [() => api.scheduled.reseal("s", {}, []), "PATCH /v1/scheduled/s", { content: {} }],
  [
    () => api.callLinks.admit("l", "u", true, false),
    "POST /v1/call-links/l/admit",
    { userId: "u", admit: true },
  ],
  [() => api.conversations.addMembers("c", ["u"]), "POST /v1/conversations/c/members", { userIds: ["u"] }],
  [() => api.conversations.clear("c", 7), "PUT /v1/conversations/c/clear", { upToSeq: 7 }],
  [
    () => api.conversations.setInCommunity("c", "g", false),
    "DELETE /v1/conversations/c/community/groups/g",
    undefined,
  ],
  [
    () => api.conversations.messages("c", 0, 100),
    "GET /v1/conversations/c/messages?limit=100&beforeSeq=0",
    undefined,
  ],
])("leaves out what was not asked for: %s", async (request: () => Promise<unknown>, line, body) => {
  await request();
  const [{ method, path, body: sent }] = server.seen;
  expect([`${method} ${path}`, sent]).toEqual([line, body]);
});
