import Ionicons from "@expo/vector-icons/Ionicons";
import type { StyleProp, TextStyle } from "react-native";
import type { Color } from "./colors";

export type IconName = keyof typeof Ionicons.glyphMap;

interface IconProps {
  name: IconName;
  size: number;
  color: Color;
  style?: StyleProp<TextStyle>;
}

/** Screen readers pass it over: the control around it has the words. */
export function Icon(props: IconProps) {
  return <Ionicons {...props} aria-hidden selectable={false} />;
}
