import Animated, { FadeInDown } from "react-native-reanimated";
import type { EntranceProps } from "./messageProps";

/** A new message comes in from below. */
export function Entrance({ kind, ...view }: EntranceProps) {
  const { damping, stiffness } = SPRINGS[kind];
  return <Animated.View {...view} entering={FadeInDown.springify().damping(damping).stiffness(stiffness)} />;
}

const SPRINGS = { slide: { damping: 18, stiffness: 200 }, leap: { damping: 14, stiffness: 180 } };
