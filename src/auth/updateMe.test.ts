import { beforeEach, expect, test, vi } from "vitest";
import { setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import type { Me, UpdateMeRequest } from "../model/account";
import { useAuthStore } from "./authStore";
import { updateMe } from "./updateMe";

let service: Partial<Me>;
let answers: PromiseWithResolvers<void>[];

beforeEach(() => {
  service = { id: "ana", displayName: "Ana", bio: null };
  answers = [];
  setApiToken("token-ana");
  useAuthStore.setState({ me: service as Me });
  vi.restoreAllMocks();
  vi.spyOn(api.me, "update").mockImplementation(async (changes: UpdateMeRequest) => {
    service = { ...service, ...changes };
    const answer = service as Me;
    answers.push(Promise.withResolvers());
    await answers.at(-1)?.promise;
    return answer;
  });
});

test("a late answer does not undo the change after it", async () => {
  const changes = [updateMe({ displayName: "Ana F." }), updateMe({ bio: "Hi" })];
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
  setApiToken("token-ben");
  useAuthStore.setState({ me: { id: "ben" } as Me });
  answers[0].resolve();
  await Promise.all([first, second]);
  expect(api.me.update).toHaveBeenCalledTimes(1);
  expect(useAuthStore.getState().me).toEqual({ id: "ben" });
});
