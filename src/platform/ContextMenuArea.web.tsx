import type { MouseEvent } from "react";
import { View } from "react-native";
import type { ContextMenuAreaProps } from "./contracts";

/** Takes the right mouse button and the menu key. */
export function ContextMenuArea({ onOpen, ...view }: ContextMenuAreaProps) {
  const menu = {
    onContextMenu(event: MouseEvent) {
      event.preventDefault();
      onOpen();
    },
  };
  return <View {...view} {...menu} />;
}
