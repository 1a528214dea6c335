import { LinearGradient } from "expo-linear-gradient";
import type { GradientProps } from "./contracts";

/** From the top left corner to the bottom right one. */
export function Gradient(gradient: GradientProps) {
  return <LinearGradient {...gradient} start={{ x: 0, y: 0 }} end={{ x: 1, y: 1 }} />;
}
