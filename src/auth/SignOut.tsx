/*
 * Asks first, then logs out through the auth store, which is read at the moment of the answer; a
 * logout that fails ends in a message to the user, not in a rejected promise.
 */
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { confirm, tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { useAuthStore } from "./authStore";

/** The way out for whoever cannot get past the key gate. */
export function SignOut() {
  return <Button title={t("Sign out")} variant="ghost" onPress={askAndSignOut} />;
}

async function askAndSignOut() {
  const isSure = await confirm({
    title: t("Sign out?"),
    message: t("You can sign in again any time."),
    action: t("Sign out"),
    destructive: true,
  });
  if (!isSure) return;
  await useAuthStore
    .getState()
    .logout()
    .catch((error) => tell(errorMessage(error)));
}
