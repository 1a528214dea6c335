import { View } from "react-native";
import type { GradientProps } from "./contracts";

/** The browser finds the corners itself. The library would measure each box first and then draw it once more. */
export function Gradient({ colors, style, ...view }: GradientProps) {
  const backgroundImage = `linear-gradient(to bottom right, ${colors.join(", ")})`;
  return <View {...view} style={[style, { backgroundImage } as object]} />;
}
