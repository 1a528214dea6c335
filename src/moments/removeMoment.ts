import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";

/** It may be gone already: its day can be over, or the answer to an earlier try got lost. */
export async function removeMoment(momentId: string) {
  try {
    await api.moments.remove(momentId);
  } catch (error) {
    const isGone = error instanceof ApiError && error.code === "not_found";
    if (!isGone) throw error;
  }
}
