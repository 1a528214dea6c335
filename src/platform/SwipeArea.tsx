import { GestureDetector, usePanGesture } from "react-native-gesture-handler";
import type { SwipeAreaProps } from "./contracts";

export function SwipeArea({ swipe, children }: SwipeAreaProps) {
  return <GestureDetector gesture={usePanGesture(swipe)}>{children}</GestureDetector>;
}
