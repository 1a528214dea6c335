import { t } from "../foundation/i18n";
import { tell } from "../ui/ask";

/** To who wants to lock something that nothing could open again. */
export function tellNoScreenLock() {
  return tell(
    t("No screen lock"),
    t("Set up Face ID, a fingerprint or a passcode on this phone first; the app uses the same lock."),
  );
}
