import { type ComponentRef, type Ref, useEffect, useImperativeHandle, useRef } from "react";
import { ScrollView, type ScrollViewProps } from "react-native";
import { scrollSidewaysByWheel } from "../platform/sidewaysWheel";
import { Spacing } from "./theme";

interface EdgeScrollProps extends ScrollViewProps {
  /** The padding of the container around it. */
  inset?: number;
  ref?: Ref<ComponentRef<typeof ScrollView>>;
}

/** A row that scrolls sideways from edge to edge, and rests in line with what stands above and below it. */
export function EdgeScroll({
  inset = Spacing.four,
  ref,
  style,
  contentContainerStyle,
  ...scroll
}: EdgeScrollProps) {
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null);
  useImperativeHandle(ref, () => scroller.current!, []);
  useEffect(() => (scroller.current ? scrollSidewaysByWheel(scroller.current) : undefined), []);
  return (
    <ScrollView
      {...scroll}
      ref={scroller}
      horizontal
      showsHorizontalScrollIndicator={false}
      style={[{ flexGrow: 0, marginHorizontal: -inset }, style]}
      contentContainerStyle={[{ paddingHorizontal: inset }, contentContainerStyle]}
    />
  );
}
