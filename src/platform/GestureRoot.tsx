import type { ReactNode } from "react";
import type { GestureResponderEvent, HostInstance } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { createTapRule } from "./tapRule";

/** Touches name the innermost view, as a button's icon, or the button itself beside it. */
const countsTap = createTapRule<HostInstance>(({ on }, next) => on.contains(next.on) || next.on.contains(on));

/** Every touch begins here, also those in windows above the app's. What is taken here reaches nothing else. */
export function GestureRoot({ children }: { children: ReactNode }) {
  return (
    <GestureHandlerRootView onStartShouldSetResponderCapture={(event) => !isMeant(event)}>
      {children}
    </GestureHandlerRootView>
  );
}

function isMeant({ target, nativeEvent: { pageX, pageY } }: GestureResponderEvent): boolean {
  return countsTap({ x: pageX, y: pageY, at: performance.now(), on: target as HostInstance });
}
