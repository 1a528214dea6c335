import { router } from "expo-router";

/** From a page that covers the others for a moment: going back from the chat must not lead there again. */
export function leaveForChat(id: string) {
  if (router.canDismiss()) router.dismiss();
  router.push({ pathname: "/chat/[id]", params: { id } });
}
