import { t } from "../../foundation/i18n";
import { callNotices } from "../../platform/callNotices";
import { useCallStore } from "../callStore";

/** Keeps the app running while its owner leaves it. Again when the camera starts. Answers whether it does. */
export async function startCallService(): Promise<boolean> {
  const texts = { title: t("Call in progress"), text: t("Tap to go back to the call") };
  const isKept = (await callNotices?.startOngoing(texts)) ?? false;
  const isOver = useCallStore.getState().joinedConversationId === null;
  if (isOver) await stopCallService(); // or it would seem to go on for ever
  return isKept && !isOver;
}

export async function stopCallService() {
  await callNotices?.stopOngoing().catch(() => {}); // the system ends it with the app
}
