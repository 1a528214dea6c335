import { db } from "../db/connection";
import type { User } from "../db/peopleQueries";
import { accountInUse } from "../foundation/accountInUse";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { inOrder } from "../foundation/inOrder";
import { ourAnswer } from "../foundation/ourAnswer";
import { applyBlocks } from "../sync/incoming/applyUsers";
import { forgetLostBlock, lostBlocks } from "../sync/lost/lostBlocks";
import { confirm, tell } from "../ui/ask";
import { toast } from "../ui/toast";

type Person = Pick<User, "id" | "displayName">;

const changeInOrder = inOrder();

/** One after the other: each answer is the whole list, and a late one would undo the next change on this phone. */
export function setBlocked(userId: string, blocked: boolean): Promise<void> {
  const account = accountInUse();
  return changeInOrder(async () => {
    if (!account.isCurrent()) return;
    const answer = await (blocked ? api.blocks.block(userId) : api.blocks.unblock(userId));
    const { userIds } = ourAnswer(answer, "userIds");
    if (!account.isCurrent()) return;
    applyBlocks(db, userIds);
    forgetLostBlock(db, userId);
  });
}

/** Whom a service that went back has let in again. Where that fails, the next connection does it. */
export async function repeatLostBlocks() {
  await Promise.allSettled(lostBlocks(db).map((userId) => setBlocked(userId, true)));
}

/** Asks first. `onDone` runs once the person is blocked. */
export async function confirmBlock({ id, displayName }: Person, onDone?: () => void) {
  const isSure = await confirm({
    title: t("Block {displayName}?", { displayName }),
    message: t(
      "You will not be able to message or call each other in a direct chat, they cannot add you to groups, and you will not see each other on the map. You can unblock them at any time.",
    ),
    action: t("Block"),
    destructive: true,
  });
  if (!isSure) return;
  try {
    await setBlocked(id, true);
  } catch (error) {
    void tell(t("Could not block"), errorMessage(error));
    return;
  }
  toast(t("{displayName} is blocked", { displayName }), "success");
  onDone?.();
}

/** At once: it can be taken back as easily. */
export async function unblock({ id, displayName }: Person) {
  try {
    await setBlocked(id, false);
    toast(t("{displayName} is unblocked", { displayName }), "success");
  } catch (error) {
    void tell(t("Could not unblock"), errorMessage(error));
  }
}
