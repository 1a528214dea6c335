import { View } from "react-native";
import type { ContextMenuAreaProps } from "./contracts";

/** Phones have a long press for it, which the element inside brings along. */
export function ContextMenuArea({ onOpen: _, ...view }: ContextMenuAreaProps) {
  return <View {...view} />;
}
