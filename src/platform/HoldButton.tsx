import { useEffect, useRef, useState } from "react";
import { AccessibilityInfo, Pressable, View } from "react-native";
import { useDragHandlers } from "./dragHandlers";
import { type HoldButtonProps, LONGEST_TAP_MS } from "./soundContracts";

export function HoldButton({
  holdLabel,
  holdHint,
  tapLabel,
  onHold,
  onSlide,
  onRelease,
  onTap,
  onClick,
  ...view
}: HoldButtonProps) {
  const heldSince = useRef(0);
  const handlers = useDragHandlers({
    onStart() {
      heldSince.current = Date.now();
      onHold();
    },
    onMove: onSlide,
    onEnd(isLifted) {
      if (isLifted && Date.now() - heldSince.current < LONGEST_TAP_MS) onClick();
      else onRelease();
    },
  });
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
