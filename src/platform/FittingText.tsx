import { Text } from "react-native";
import type { FittingTextProps } from "./contracts";

/** One line that shrinks before it is cut. */
export function FittingText(props: FittingTextProps) {
  return <Text adjustsFontSizeToFit numberOfLines={1} {...props} />;
}
