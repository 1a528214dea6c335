/*
 * Runs changePassword against a fake service that holds one password and can lose its answer after
 * storing a new one. The steps build on each other, so their order matters.
 */
import { expect, test, vi } from "vitest";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { changePassword } from "./changePassword";

test("a password that was changed stays changed when the answer got lost, and a wrong one is refused", async () => {
  let password = "old password";
  let losesAnswer = true;
  vi.spyOn(api.me, "changePassword").mockImplementation(async ({ currentPassword, newPassword }) => {
    if (currentPassword !== password) throw new ApiError(403, "forbidden", "Wrong password");
    // Stored before the answer is lost, so the caller sees a network error although the new
    // password already counts.
    password = newPassword;
    if (losesAnswer) throw new ApiError(0, "network", "Could not reach the server");
  });

  await expect(changePassword("old password", "new password")).rejects.toThrow("Could not reach the server");
  losesAnswer = false;
  // The old password is refused, then the new one passes as the current one, hence false and not
  // an error.
  expect(await changePassword("old password", "new password")).toBe(false);
  await expect(changePassword("old password", "another one")).rejects.toThrow("Wrong password");
  expect(await changePassword("new password", "third password")).toBe(true);
  // Mixed up: nothing may say that the other one counts now.
  expect(await changePassword("fourth password", "third password")).toBe(false);
  // The mixed-up call sent "third password" as both current and new, so the stored one didn't
  // change.
  expect(password).toBe("third password");
});
