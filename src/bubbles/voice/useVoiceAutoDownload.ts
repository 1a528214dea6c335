import { useSyncExternalStore } from "react";
import { usePrefsStore } from "../../foundation/prefs";
import { mobileData } from "../../platform/mobileData";

/** Whether voice messages are fetched before anybody taps them. Not until it is clear what that costs. */
export function useVoiceAutoDownload(): boolean {
  const isWantedAnywhere = usePrefsStore((prefs) => prefs.voiceOnMobile);
  const isOnMobileData = useSyncExternalStore(mobileData.onChange, mobileData.isUsed);
  return isWantedAnywhere || isOnMobileData === false;
}
