import type { ReactNode } from "react";
import type { ViewStyle } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { useTakesTaps } from "./useTakesTaps";

interface SheetStepProps {
  style?: ViewStyle;
  children: ReactNode;
}

/** What a sheet shows after one of its rows was tapped, and may put in the row's place. */
export function SheetStep({ style, children }: SheetStepProps) {
  const takesTaps = useTakesTaps();
  return (
    <Animated.View entering={FadeIn} style={[style, { pointerEvents: takesTaps ? "auto" : "none" }]}>
      {children}
    </Animated.View>
  );
}
