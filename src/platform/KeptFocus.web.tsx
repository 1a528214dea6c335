import { type ComponentRef, useEffect, useRef } from "react";
import { View, type ViewProps } from "react-native";

export function KeptFocus(view: ViewProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => {
    const area = ref.current;
    if (!(area instanceof HTMLElement)) return;
    const keepFocus = (event: MouseEvent) => event.preventDefault();
    area.addEventListener("mousedown", keepFocus);
    return () => area.removeEventListener("mousedown", keepFocus);
  }, []);
  return <View {...view} ref={ref} />;
}
