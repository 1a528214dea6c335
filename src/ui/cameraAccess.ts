/*
 * Settles whether the camera may be used: first that there is one, then the permission already
 * given, then the system's prompt, and last an offer to open the settings.
 */
import { Camera } from "expo-camera";
import { t } from "../foundation/i18n";
import { appSettings } from "../platform/appSettings";
import { hasCamera } from "../platform/hasCamera";
import { ask, tell } from "./ask";

/** Before a screen shows the camera. `reason` is for whoever refused it earlier, or refuses it now. */
export async function askForCamera(reason: string): Promise<boolean> {
  if (!(await hasCamera())) {
    await tell(t("This device has no camera"));
    return false;
  }
  // A failed lookup counts as unknown, so the prompt is still tried.
  const known = await Camera.getCameraPermissionsAsync().catch(() => null);
  if (known?.granted) return true;
  if (known?.canAskAgain !== false && (await Camera.requestCameraPermissionsAsync()).granted) return true;

  const { open } = appSettings;
  const answer = await ask({
    title: t("Camera access is off"),
    message: reason,
    buttons: [
      { key: "later", label: t("Not now"), style: "cancel" },
      ...(open ? [{ key: "open", label: t("Open Settings") }] : []),
    ],
  });
  // Still false afterwards: access is looked up again on the next call.
  if (answer === "open") open?.();
  return false;
}
