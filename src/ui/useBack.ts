import { useIsFocused } from "expo-router/react-navigation";
import { useEffect, useEffectEvent } from "react";
import { backButton } from "../platform/backButton";
import { useIsFrontWindow } from "./frontWindow";

/** Takes the phone's back button, and Escape, while the screen is in front and nothing lies over it. */
export function useBack(onBack: () => void, isActive = true) {
  const isFrontWindow = useIsFrontWindow();
  const isHeld = useIsFocused() && isActive;
  const goBack = useEffectEvent(() => {
    if (isFrontWindow()) onBack();
  });
  useEffect(() => (isHeld ? backButton.hold(() => goBack()) : undefined), [isHeld]);
}
