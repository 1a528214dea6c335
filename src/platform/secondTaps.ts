import { useLayoutEffect, useRef } from "react";
import type { GestureResponderEvent } from "react-native";
import { DOUBLE_TAP_MS, lastTap, SAME_PLACE } from "./lastTap";

/**
 * For what opens where somebody may just have tapped: spread the answer on a view around it. Who taps twice means the
 * button that opened it both times, and would press what now lies in its place. A press anywhere else counts from the
 * first moment on.
 */
export function useSecondTaps(isOpen = true) {
  const openedAt = useRef(Number.NEGATIVE_INFINITY);
  useLayoutEffect(() => {
    if (isOpen) openedAt.current = performance.now();
  }, [isOpen]);
  return {
    onStartShouldSetResponderCapture({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
      const place = lastTap();
      const isFresh = performance.now() - openedAt.current < DOUBLE_TAP_MS;
      return isFresh && place !== null && Math.hypot(pageX - place.x, pageY - place.y) < SAME_PLACE;
    },
  };
}
