/*
 * Checks what deleteAccount concludes when the request fails, depending on what the service
 * answers when it is asked for the user afterwards. Each row pairs the failure of the deletion
 * with that second answer, and names the outcome for the caller and for the session.
 */
import { afterEach, expect, test, vi } from "vitest";
import { useAuthStore } from "../auth/authStore";
import { ApiError, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import type { Me } from "../model/account";
import { deleteAccount } from "./deleteAccount";

afterEach(() => vi.restoreAllMocks());

/**
 * Status 0 stands for a request that got no answer, the one case in which the account may be gone
 * despite the error.
 */
const unanswered = new ApiError(0, "network", "Could not reach the server");
const refused = new ApiError(401, "unauthorized", "Sign in again");
const wrongPassword = new ApiError(403, "forbidden", "Wrong password");

test.each([
  {
    what: "only the answer was lost",
    failure: unanswered,
    asked: refused,
    isDeleted: true,
    isSignedIn: false,
  },
  {
    what: "the phone is offline",
    failure: unanswered,
    asked: unanswered,
    isDeleted: false,
    isSignedIn: true,
  },
  { what: "the password is wrong", failure: wrongPassword, asked: null, isDeleted: false, isSignedIn: true },
  // Another device may have signed this one out.
  { what: "the token was refused", failure: refused, asked: refused, isDeleted: false, isSignedIn: false },
])("when $what: deleted $isDeleted, signed in $isSignedIn", async ({ failure, asked, ...expected }) => {
  const me = { id: "ana" } as Me;
  setApiToken("token");
  // Each row starts signed in, because a row before it may have signed out the shared store.
  useAuthStore.setState({ status: "signedIn", token: "token", me });
  vi.spyOn(api.me, "deleteAccount").mockRejectedValue(failure);
  const get = vi.spyOn(api.me, "get");
  // Null means that the service still accepts the token and returns the user, so the session
  // stays.
  if (asked) get.mockRejectedValue(asked);
  else get.mockResolvedValue(me);
  const isDeleted = await deleteAccount("password").then(
    () => true,
    () => false,
  );
  expect(isDeleted).toBe(expected.isDeleted);
  expect(useAuthStore.getState().status === "signedIn").toBe(expected.isSignedIn);
});
