/*
 * Plays a service that holds one user record and answers when the test lets it. The tests cover
 * the order of changes, a change of account while one is waiting, and a change that was made
 * although its answer got lost. The length of `answers` tells how many updates have reached the
 * service.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import type { Me, UpdateMeRequest } from "../model/account";
import { useAuthStore } from "./authStore";
import { settleDoubtfulChange, updateMe } from "./updateMe";

let service: Partial<Me>;
let answers: PromiseWithResolvers<void>[];

beforeEach(() => {
  service = { id: "ana", displayName: "Ana", bio: null };
  answers = [];
  setApiToken("token-ana");
  useAuthStore.setState({ me: service as Me });
  vi.restoreAllMocks();
  vi.spyOn(api.me, "update").mockImplementation(async (changes: UpdateMeRequest) => {
    // The change is made at once and the answer fixed before the wait, so a late answer holds the
    // record as it stood then.
    service = { ...service, ...changes };
    const answer = service as Me;
    answers.push(Promise.withResolvers());
    await answers.at(-1)?.promise;
    return answer;
  });
});

test("a late answer does not undo the change after it", async () => {
  const changes = [updateMe({ displayName: "Ana F." }), updateMe({ bio: "Hi" })];
  // The second update must not go out before the first is answered. Sent together, the first
  // answer would lack the bio and could wipe it from the screen.
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  answers[0].resolve();
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1].resolve();
  await Promise.all(changes);
  expect(useAuthStore.getState().me).toMatchObject({ displayName: "Ana F.", bio: "Hi" });
});

test("a change still waiting at a sign-out is not made to the next account", async () => {
  const first = updateMe({ displayName: "Ana F." });
  const second = updateMe({ bio: "Hi" });
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // updateMe notes the account when called, not when its turn comes. So the second change is
  // dropped unsent, and the first one's answer is not shown to Ben.
  setApiToken("token-ben");
  useAuthStore.setState({ me: { id: "ben" } as Me });
  answers[0].resolve();
  await Promise.all([first, second]);
  expect(api.me.update).toHaveBeenCalledTimes(1);
  expect(useAuthStore.getState().me).toEqual({ id: "ben" });
});

test("a change whose answer got lost shows as the service has it, at the latest with the next connection", async () => {
  vi.mocked(api.me.update).mockImplementation(async (changes) => {
    service = { ...service, ...changes };
    throw new ApiError(0, "network", "Could not reach the server");
  });
  // The first read fails and later ones succeed: the refresh right after the failed change gets
  // nothing, and the doubt remains.
  const get = vi.spyOn(api.me, "get").mockRejectedValueOnce(new ApiError(0, "network", "Still offline"));
  get.mockImplementation(async () => service as Me);
  await expect(updateMe({ sharesPresence: true })).rejects.toThrow();
  // Lets that first read use up the failure, so that the one from settleDoubtfulChange succeeds.
  await vi.waitFor(() => expect(get).toHaveBeenCalled());
  settleDoubtfulChange();
  await vi.waitFor(() => expect(useAuthStore.getState().me).toMatchObject({ sharesPresence: true }));
});
