import { Text, useWindowDimensions } from "react-native";
import type { FittingTextProps } from "./contracts";

/** One line that shrinks before it is cut. */
export function FittingText({ minimumFontScale = 0, ...text }: FittingTextProps) {
  // Enlarged letters may shrink by as much more: a label as small as for everybody else beats half a label.
  const { fontScale } = useWindowDimensions();
  return (
    <Text
      adjustsFontSizeToFit
      numberOfLines={1}
      minimumFontScale={minimumFontScale / Math.max(1, fontScale)}
      {...text}
    />
  );
}
