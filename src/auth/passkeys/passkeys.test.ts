/*
 * Makes the device's passkey prompt fail with four different messages and checks what the caller
 * gets: null for a cancel, otherwise an error whose message can be shown as it is.
 */
import { expect, test, vi } from "vitest";
import { passkeys } from "../../platform/passkeys";
import { answerPasskeyChallenge } from "./passkeys";

test.each([
  ["UserCancelled", null],
  ["NoCredentials", "No passkeys yet."],
  ["UnknownError", "Something went wrong"],
  ["This is an invalid domain.", "This is an invalid domain."],
])("a phone that answers %s says to its person: %s", async (message, told) => {
  vi.spyOn(passkeys, "get").mockRejectedValue(Object.assign(new Error(message), { code: "Passkey Get" }));
  const answer = await answerPasskeyChallenge({}).catch((error) => error.message);
  expect(answer).toBe(told);
});
