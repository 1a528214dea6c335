import { useEffect, useState } from "react";
import { AccessibilityInfo, Pressable, View } from "react-native";
import { useDragHandlers } from "./dragHandlers";
import type { HoldButtonProps } from "./soundContracts";

export function HoldButton({
  holdLabel,
  holdHint,
  tapLabel,
  onHold,
  onSlide,
  onRelease,
  onTap,
  onClick: _,
  ...view
}: HoldButtonProps) {
  const handlers = useDragHandlers({ onStart: onHold, onMove: onSlide, onEnd: onRelease });
  // It keeps the fingers for itself, so nobody could hold or slide anything.
  if (useIsScreenReaderOn()) {
    return <Pressable {...view} accessibilityRole="button" accessibilityLabel={tapLabel} onPress={onTap} />;
  }
  const names = { accessibilityLabel: holdLabel, accessibilityHint: holdHint };
  return <View {...view} {...handlers} {...names} accessible accessibilityRole="button" />;
}

function useIsScreenReaderOn(): boolean {
  const [isOn, setOn] = useState(false);
  useEffect(() => {
    const subscription = AccessibilityInfo.addEventListener("screenReaderChanged", setOn);
    AccessibilityInfo.isScreenReaderEnabled().then(setOn, () => {}); // without an answer there is none
    return () => subscription.remove();
  }, []);
  return isOn;
}
