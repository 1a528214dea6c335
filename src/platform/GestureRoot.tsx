import type { ReactNode } from "react";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { noteTap } from "./lastTap";

/** Every touch ends here, also those in windows above the app's. */
export function GestureRoot({ children }: { children: ReactNode }) {
  return (
    <GestureHandlerRootView
      onTouchEnd={({ nativeEvent }) => noteTap({ x: nativeEvent.pageX, y: nativeEvent.pageY })}
    >
      {children}
    </GestureHandlerRootView>
  );
}
