/*
 * Builds one question out of what the slot holds, then asks it, and answers true only if the user
 * agrees and the phone's owner is confirmed. It deletes nothing itself; the caller does that after
 * a true.
 */
import { RUNNING_SLOT, slotKey } from "../../foundation/accountSlots";
import { t } from "../../foundation/i18n";
import { secureStorage } from "../../foundation/secureStorage";
import { confirmOwner } from "../../locks/confirmOwner";
import { confirm } from "../../ui/ask";
import type { PhoneAccount } from "./phoneAccounts";
import { withEarlierKeys, withUnsent, withUnsentIn } from "./signOutHere";

/** Tells what goes with the account, as signing out of it would. */
export async function confirmRemoval({ slot, me }: PhoneAccount): Promise<boolean> {
  const title = t("Remove @{username} from this phone?", { username: me?.username ?? "" });
  // A read that fails counts as no keys, so the question is still asked, without the paragraph on
  // recovery.
  const hasKeys = (await secureStorage.get(slotKey("e2ee", slot)).catch(() => null)) !== null;
  const parts = [
    t(
      "It is signed out here, and its chats leave this phone. It stays on your other devices, and you can sign in to it again.",
    ),
    hasKeys &&
      t(
        "To open your chats again after signing back in, you need your password, and your 12-word recovery phrase or another phone of yours that is signed in.",
      ),
  ];
  const question = await withEarlierKeys(parts.filter(Boolean).join("\n\n"), slot);
  const message = slot === RUNNING_SLOT ? withUnsent(question) : withUnsentIn(slot, question);
  const isSure = await confirm({ title, message, action: t("Remove"), destructive: true });
  // A cancelled question answers false at once, without bringing up the owner check.
  return isSure && (await confirmOwner(title));
}
