import type { ReactNode } from "react";
import type { ViewStyle } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { useSecondTaps } from "../platform/secondTaps";

interface SheetStepProps {
  style?: ViewStyle;
  children: ReactNode;
}

/** What a sheet shows after one of its rows was tapped, and may put in the row's place. */
export function SheetStep({ style, children }: SheetStepProps) {
  return (
    <Animated.View {...useSecondTaps()} entering={FadeIn} style={style}>
      {children}
    </Animated.View>
  );
}
