/*
 * Runs the password question against a started service, with the test answering the dialog through
 * its store.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startService } from "../../service/testing/people";
import { useAskStore } from "../ui/ask";
import { useAuthStore } from "./authStore";
import { knowsPassword } from "./knowsPassword";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

test.each([
  ["password", true],
  ["a guess", false],
])("%s: %s, and the account's list of devices shows no other one afterwards", async (password, isRight) => {
  // Both rows share one service, so the length keeps the names apart: ana8 and ana7.
  const [ana] = await service.join(`ana${password.length}`);
  useAuthStore.setState({ me: await ana.api.me.get() });
  // Not awaited yet, since it settles only once the dialog below is answered.
  const answer = knowsPassword("Sign out Phone");
  const [{ question, answer: press }] = useAskStore.getState().asked;
  question.onPassword!(password);
  press("do");
  expect(await answer).toBe(isRight);
  // A sign-in left standing would count as a second device.
  expect((await ana.api.me.devices()).devices).toHaveLength(1);
});
