import Animated, { FadeIn, FadeInDown } from "react-native-reanimated";
import type { EntranceProps } from "./messageProps";

/** A new message comes in from below, a found one out of nothing. */
export function Entrance({ kind, ...view }: EntranceProps) {
  if (kind === "fade") return <Animated.View {...view} entering={FadeIn.duration(160)} />;
  const { damping, stiffness } = SPRINGS[kind];
  return <Animated.View {...view} entering={FadeInDown.springify().damping(damping).stiffness(stiffness)} />;
}

const SPRINGS = { slide: { damping: 18, stiffness: 200 }, leap: { damping: 14, stiffness: 180 } };
