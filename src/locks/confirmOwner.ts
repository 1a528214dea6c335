import { knowsPassword } from "../auth/knowsPassword";
import { t } from "../foundation/i18n";
import { deviceLock } from "../platform/deviceLock";
import { useLockStore } from "./lockStore";
import { momentNow } from "./moment";

let lastAnswer = { ...momentNow(), isOwner: false };

/**
 * Asks the phone for its owner before a delicate step. A phone without a lock of its own lets everybody pass. Browsers
 * can't ask: there it takes the account's password.
 * While it asks already, everybody else is refused.
 */
export function confirmOwner(prompt: string): Promise<boolean> {
  return askForOwner(prompt).catch(() => false);
}

/** For who has to say why it did not work: fails when the phone can't ask. */
export async function askForOwner(prompt: string): Promise<boolean> {
  const { authenticating, setAuthenticating } = useLockStore.getState();
  if (authenticating) return false;
  setAuthenticating(true);
  let isOwner = false;
  try {
    isOwner = await askPhone(prompt);
  } finally {
    lastAnswer = { ...momentNow(), isOwner };
    setAuthenticating(false);
  }
  return isOwner;
}

/** How the phone's last question for its owner ended, and when. */
export function lastOwnerAnswer() {
  return lastAnswer;
}

async function askPhone(prompt: string) {
  if (!deviceLock.isOffered) return knowsPassword(prompt);
  return !(await deviceLock.isSetUp()) || (await deviceLock.authenticate(prompt, t("Cancel")));
}
