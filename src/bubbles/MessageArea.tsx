import { type GestureResponderEvent, View } from "react-native";
import type { MessageAreaProps } from "../platform/contracts";

/** Around a message. Fingers have a long press for its options, which the message brings along. */
export function MessageArea({ label: _, side: __, onOpen: ___, ...view }: MessageAreaProps) {
  return <View {...view} />;
}

export function isByMouse(_event: GestureResponderEvent): boolean {
  return false;
}
