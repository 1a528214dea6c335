import { router } from "expo-router";
import { useCallback } from "react";
import { useInFront } from "./useInFront";

/** Back to where the person came from; whoever came by a link gets to the chats. A second tap does nothing more. */
export function useLeavePage(): () => void {
  const isInFront = useInFront();
  return useCallback(() => {
    if (!isInFront()) return;
    if (router.canGoBack()) router.back();
    else router.replace("/chats");
  }, [isInFront]);
}
