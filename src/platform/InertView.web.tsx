import { type ComponentRef, useLayoutEffect, useRef } from "react";
import { View } from "react-native";
import type { InertViewProps } from "./contracts";

/** Keeps the Tab key out as well. What had the keyboard's focus gets it back: after a declined call, one writes on. */
export function InertView({ isInert, ...view }: InertViewProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  useLayoutEffect(() => {
    const element = ref.current;
    if (!isInert || !(element instanceof HTMLElement)) return;
    const { activeElement } = document;
    element.inert = true;
    return () => {
      element.inert = false;
      const isFree = document.activeElement === document.body;
      if (isFree && activeElement instanceof HTMLElement && element.contains(activeElement)) {
        activeElement.focus({ preventScroll: true });
      }
    };
  }, [isInert]);
  return <View {...view} ref={ref} />;
}
