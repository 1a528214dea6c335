import { accountInUse } from "../foundation/accountInUse";
import { api } from "../foundation/endpoints";
import { inOrder } from "../foundation/inOrder";
import { ourAnswer } from "../foundation/ourAnswer";
import type { UpdateMeRequest } from "../model/account";
import { useAuthStore } from "./authStore";

const inTurn = inOrder();

/**
 * Changes the user's own record at the service and here. One change after the other: each answer holds the whole
 * record, and one that came late would undo the next change on the screen.
 */
export function updateMe(changes: UpdateMeRequest): Promise<void> {
  const account = accountInUse();
  return inTurn(async () => {
    if (!account.isCurrent()) return;
    const me = ourAnswer(await api.me.update(changes), "id");
    if (account.isCurrent()) useAuthStore.getState().setMe(me);
  });
}
