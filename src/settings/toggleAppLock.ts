import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { askForOwner, confirmOwner } from "../locks/confirmOwner";
import { tellNoScreenLock } from "../locks/tellNoScreenLock";
import { deviceLock } from "../platform/deviceLock";
import { tell } from "../ui/ask";

/**
 * On only for who can open it again: the phone has a lock, and its owner is the one who asks. Off likewise: a minute
 * with the open app must not open it for good.
 */
export async function toggleAppLock(isOn: boolean) {
  const { set } = usePrefsStore.getState();
  if (!isOn) {
    if (await confirmOwner(t("Confirm to turn off App lock"))) set({ appLock: false });
    return;
  }
  try {
    if (!(await deviceLock.isSetUp())) {
      void tellNoScreenLock();
      return;
    }
    if (await askForOwner(t("Confirm to turn on App lock"))) set({ appLock: true });
  } catch (error) {
    void tell(t("Could not turn on App lock"), errorMessage(error));
  }
}
