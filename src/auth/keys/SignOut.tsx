/*
 * Offers a button that signs out after a confirmation.
 */
import { t } from "../../foundation/i18n";
import { confirm } from "../../ui/ask";
import { Button } from "../../ui/Button";
import { signOutHere, withEarlierKeys, withUnsent } from "../accounts/signOutHere";

/** The way out for whoever cannot get past the key gate. */
export function SignOut() {
  return <Button title={t("Sign out")} variant="ghost" onPress={askAndSignOut} />;
}

/**
 * The message has to be complete before the dialog opens, so the earlier keys are looked up first.
 * Without a yes, nothing happens.
 */
async function askAndSignOut() {
  const isSure = await confirm({
    title: t("Sign out?"),
    message: withUnsent(await withEarlierKeys(t("You can sign in again any time."))),
    action: t("Sign out"),
    destructive: true,
  });
  if (isSure) await signOutHere();
}
