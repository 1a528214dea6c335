import { api } from "../../foundation/endpoints";
import { runningServices } from "./runningServices";

/** Ends those that this device sends positions for. Never fails. */
export async function stopLiveShares(userId: string, deviceId: string | null, token: string) {
  await Promise.allSettled(
    sharesHere(userId, deviceId).map(({ conversationId }) =>
      api.conversations.stopLiveLocation(conversationId, token),
    ),
  );
}

function sharesHere(userId: string, deviceId: string | null) {
  try {
    return runningServices().sharesHere(userId, deviceId);
  } catch {
    return []; // without a database there is no way to know them
  }
}
