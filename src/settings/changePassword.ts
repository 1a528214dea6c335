import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";

/**
 * When the answer gets lost on the way, the next try finds the old password wrong, and so does a network library that
 * repeats the request by itself. If the new one holds by then, it was changed.
 */
export async function changePassword(currentPassword: string, newPassword: string) {
  try {
    await api.me.changePassword({ currentPassword, newPassword });
  } catch (error) {
    if (!(error instanceof ApiError) || error.code !== "forbidden") throw error;
    await api.me.changePassword({ currentPassword: newPassword, newPassword }).catch(() => {
      throw error;
    });
  }
}
