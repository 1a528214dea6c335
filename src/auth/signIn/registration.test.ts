import { beforeEach, describe, expect, test, vi } from "vitest";
import { ApiError } from "../../foundation/api";
import { useAuthStore } from "../authStore";
import { checkRegistration, createAccount, inviteCodeFrom } from "./registration";

const typed = {
  inviteCode: " bv-abcd 2345 ",
  username: " Alice_1 ",
  displayName: " Alice ",
  password: " 8 signs",
};

describe("a registration", () => {
  test("is sent tidied up, but for the password and the writing of the code", () => {
    expect(checkRegistration(typed)).toEqual({
      registration: {
        inviteCode: "bv-abcd 2345",
        username: "alice_1",
        displayName: "Alice",
        password: " 8 signs",
      },
    });
  });

  test.each([
    [{ username: "al" }, { username: "Use at least 3 characters" }],
    [{ username: "al-ice" }, { username: "Only lowercase letters, digits and underscores" }],
    [
      { displayName: "  ", password: "1234567" },
      { displayName: "This cannot be empty", password: "Use at least 8 characters" },
    ],
    [{ inviteCode: "BV-ABCD-2340" }, { inviteCode: "That does not look like an invite code (BV-XXXX-XXXX)" }],
    // Whether the code can be one is only said once everything else is in order.
    [{ inviteCode: "BV-ABCD-2340", username: "al" }, { username: "Use at least 3 characters" }],
  ])("%o is refused with %o", (change, faults) => {
    expect(checkRegistration({ ...typed, ...change })).toEqual({ faults });
  });
});

describe("a name that is taken", () => {
  const lost = new ApiError(0, "network", "Offline");
  const taken = new ApiError(409, "username_taken", "This username is taken");
  const wrong = new ApiError(401, "unauthorized", "Wrong username or password");
  const ana = { inviteCode: "BV-ABCD-2345", username: "ana", displayName: "Ana", password: "password" };
  const register = vi.fn();
  const login = vi.fn();
  beforeEach(() => {
    register.mockReset().mockRejectedValue(taken);
    login.mockReset().mockResolvedValue(undefined);
    useAuthStore.setState({ register, login });
  });

  test("is one's own when an earlier answer got lost", async () => {
    register.mockRejectedValueOnce(lost);
    await expect(createAccount(ana)).rejects.toBe(lost);
    expect(login).not.toHaveBeenCalled();
    await createAccount(ana);
    expect(login).toHaveBeenCalledWith({ username: "ana", password: "password" });
  });

  test.each([
    [wrong, taken],
    [lost, lost],
  ])("when signing in fails with %o", async (failure, shown) => {
    login.mockRejectedValue(failure);
    await expect(createAccount(ana)).rejects.toBe(shown);
  });
});

test.each([
  ["bvabcd2345", "BV-ABCD-2345"],
  ["ABCD-2345", "BV-ABCD-2345"],
  ["hello", ""],
  [undefined, ""],
])("a link that carries %s fills in %j", (carried, code) => {
  expect(inviteCodeFrom(carried)).toBe(code);
});
