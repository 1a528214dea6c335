import { useAuthStore } from "../auth/authStore";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";

/** At the service. Fails when the account is still there, as far as anybody can tell. */
export async function deleteAccount(password: string) {
  try {
    await api.me.deleteAccount({ password });
  } catch (error) {
    // Maybe only the answer got lost. The service refuses the token of an account that is gone, which signs out here.
    await useAuthStore.getState().refreshMe();
    const wasUnanswered = error instanceof ApiError && error.status === 0;
    if (!wasUnanswered || useAuthStore.getState().status === "signedIn") throw error;
  }
}
