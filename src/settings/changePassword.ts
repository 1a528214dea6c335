import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";

/**
 * When the answer gets lost on the way, the next try finds the old password wrong, and so does a network library that
 * repeats the request by itself. False when the new one was the password already: either for that reason, or since
 * somebody mixed the two up.
 */
export async function changePassword(currentPassword: string, newPassword: string): Promise<boolean> {
  try {
    await api.me.changePassword({ currentPassword, newPassword });
    return true;
  } catch (error) {
    if (!(error instanceof ApiError) || error.code !== "forbidden") throw error;
    await api.me.changePassword({ currentPassword: newPassword, newPassword }).catch(() => {
      throw error;
    });
    return false;
  }
}
