import { type ComponentRef, useLayoutEffect, useRef } from "react";
import { View } from "react-native";
import type { InertViewProps } from "./contracts";

/** Keeps the Tab key out as well. */
export function InertView({ isInert, ...view }: InertViewProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  useLayoutEffect(() => {
    if (ref.current instanceof HTMLElement) ref.current.inert = isInert;
  }, [isInert]);
  return <View {...view} ref={ref} />;
}
