import { t } from "../../foundation/i18n";
import { callNotices } from "../../platform/callNotices";

/** Keeps the app running while its owner leaves it. Again when the camera starts. Answers whether it does. */
export async function startOngoingCall(): Promise<boolean> {
  const texts = { title: t("Call in progress"), text: t("Tap to go back to the call") };
  return (await callNotices?.startOngoing(texts)) ?? false;
}

export async function stopOngoingCall() {
  await callNotices?.stopOngoing().catch(() => {}); // the system ends it with the app
}
