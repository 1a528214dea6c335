import { type ComponentRef, useEffect, useEffectEvent, useRef } from "react";
import { View } from "react-native";
import type { ContextMenuAreaProps } from "./contracts";

/** Takes the right mouse button and the menu key. */
export function ContextMenuArea({ onOpen, children }: ContextMenuAreaProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  const open = useEffectEvent(onOpen);
  useEffect(() => {
    const area = ref.current;
    if (!(area instanceof HTMLElement)) return;
    const onMenu = (event: MouseEvent) => {
      event.preventDefault();
      open();
    };
    area.addEventListener("contextmenu", onMenu);
    return () => area.removeEventListener("contextmenu", onMenu);
  }, []);
  return <View ref={ref}>{children}</View>;
}
