/*
 * Tests a password by signing in with it and then undoing that sign-in. Backing out of the dialog,
 * a refusal and a failed request all answer false, the last two with a toast.
 */
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { ourAnswer } from "../foundation/ourAnswer";
import { confirm } from "../ui/ask";
import { toast } from "../ui/toast";
import { undoSignIn } from "./accounts/leaving";
import { useAuthStore } from "./authStore";
import { getDeviceInfo } from "./deviceInfo";

/** Asks for the password of the account in use. Whether it is the right one, only a sign-in tells. */
export async function knowsPassword(title: string): Promise<boolean> {
  const username = useAuthStore.getState().me?.username ?? "";
  let password = "";
  // The dialog's own answer is just yes or no, so the typed text is collected here.
  const onPassword = (typed: string) => {
    password = typed;
  };
  const isSure = await confirm({ title, message: `@${username}`, onPassword, action: t("Continue") });
  if (!isSure) return false;
  try {
    // Awaited inside the try, so true is answered only after the undoing has finished.
    await undoSignIn(
      ourAnswer(await api.auth.login({ username, password, device: getDeviceInfo() }), "token"),
    );
    return true;
  } catch (error) {
    toast(errorMessage(error), "error");
    return false;
  }
}
