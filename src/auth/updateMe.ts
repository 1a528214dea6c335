import { accountInUse } from "../foundation/accountInUse";
import { api } from "../foundation/endpoints";
import { inOrder } from "../foundation/inOrder";
import { ourAnswer } from "../foundation/ourAnswer";
import type { UpdateMeRequest } from "../model/account";
import { useAuthStore } from "./authStore";

const inTurn = inOrder();

/** After a change that failed: the service may have made it all the same, and only its answer got lost. */
let isInDoubt = false;

/**
 * Changes the user's own record at the service and here. One change after the other: each answer holds the whole
 * record, and one that came late would undo the next change on the screen.
 */
export function updateMe(changes: UpdateMeRequest): Promise<void> {
  const account = accountInUse();
  return inTurn(async () => {
    if (!account.isCurrent()) return;
    try {
      const me = ourAnswer(await api.me.update(changes), "id");
      if (account.isCurrent()) useAuthStore.getState().setMe(me);
    } catch (error) {
      isInDoubt = true;
      void useAuthStore.getState().refreshMe();
      throw error;
    }
  });
}

/** With each new connection: right after the change there may have been none to ask. */
export function settleDoubtfulChange() {
  if (!isInDoubt) return;
  isInDoubt = false;
  void useAuthStore.getState().refreshMe();
}
