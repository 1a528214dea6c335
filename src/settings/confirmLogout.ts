import { router } from "expo-router";
import { signOutHere, withUnsent } from "../auth/accounts/signOutHere";
import { useE2eeStore } from "../crypto/e2eeStore";
import { t } from "../foundation/i18n";
import { ask } from "../ui/ask";

/** Reminds of the recovery phrase first: without it or another phone, the chats stay closed after signing in again. */
export async function confirmLogout(onLeaving: (isLeaving: boolean) => void) {
  const hasKeys = useE2eeStore.getState().status === "ready";
  const answer = await ask({
    title: t("Sign out?"),
    message: withUnsent(
      hasKeys
        ? t(
            "To open your chats again after signing back in, you need your password, and your 12-word recovery phrase or another phone of yours that is signed in.",
          )
        : t("You can sign back in with your username and password."),
    ),
    buttons: [
      ...(hasKeys ? [{ key: "phrase", label: t("Show my phrase") } as const] : []),
      { key: "cancel", label: t("Cancel"), style: "cancel" },
      { key: "signOut", label: t("Sign out"), style: "destructive" },
    ],
  });
  if (answer === "phrase") router.push("/encryption");
  if (answer !== "signOut") return;
  onLeaving(true); // without an answer from the service it takes some seconds
  await signOutHere();
  onLeaving(false);
}
