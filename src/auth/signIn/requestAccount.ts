import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { apiUrl } from "../../foundation/serverAddress";
import type { AuthResponse, RegisterRequest } from "../../model/account";
import { undoSignIn } from "../accounts/leaving";

const SPENT = ["username_taken", "invalid_invite"];
/** Whoever lost the connection may be back only hours later, and the phone's clock can be off as much. */
const JUST_MADE_MS = 24 * 60 * 60_000;

/**
 * Makes the account. When the answer gets lost on the way, the next try finds its own name taken and the invite used
 * up, and so does a network library that repeats the request by itself: then the password opens what was just made.
 */
export async function requestAccount(request: RegisterRequest): Promise<AuthResponse> {
  const { username, password, device, displayName } = request;
  const server = apiUrl();
  try {
    return await api.auth.register(request);
  } catch (error) {
    if (!(error instanceof ApiError) || !SPENT.includes(error.code)) throw error;
    const answer = await api.auth.login({ username, password, device }).catch((failure) => {
      throw failure instanceof ApiError && failure.code !== "network" ? error : failure;
    });
    try {
      if (!(await isJustMade(answer, displayName))) throw error;
      return answer;
    } catch (failure) {
      void undoSignIn(answer, server);
      throw failure;
    }
  }
}

/** Or is it somebody else's, who happens to have the same password? */
async function isJustMade({ token, user }: AuthResponse, displayName: string) {
  const ageMs = Math.abs(Date.now() - Date.parse(user.createdAt));
  if (user.displayName !== displayName || ageMs > JUST_MADE_MS) return false;
  return (await api.keys.me(token)).identityKey === null;
}
