import { type ComponentRef, useEffect, useEffectEvent, useRef } from "react";
import type { LayoutChangeEvent, NativeScrollEvent, NativeSyntheticEvent, ScrollView } from "react-native";
import { Spacing } from "./theme";

interface Span {
  x: number;
  width: number;
}

const MARGIN = Spacing.four;

/** Keeps one chip of a sideways row in sight: at once when the row appears, gliding when another one is named. */
export function useChipInView(name: string | undefined) {
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null);
  const state = useRef({
    chips: new Map<string, Span>(),
    visible: { x: 0, width: 0 },
    isPlaced: false,
  }).current;

  const show = (animated: boolean) => {
    const chip = name && state.chips.get(name);
    if (!scroller.current || !chip || state.visible.width === 0) return;
    state.isPlaced = true;
    const x = offsetFor(chip, state.visible);
    if (x !== state.visible.x) scroller.current.scrollTo({ x, animated });
  };
  const showFirst = () => {
    if (!state.isPlaced) show(false);
  };

  const follow = useEffectEvent(() => {
    if (state.isPlaced) show(true);
  });
  useEffect(() => {
    if (name) follow();
  }, [name]);

  return {
    scrollProps: {
      ref: scroller,
      scrollEventThrottle: 32,
      onLayout: ({ nativeEvent }: LayoutChangeEvent) => {
        state.visible.width = nativeEvent.layout.width;
        showFirst();
      },
      onScroll: ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
        state.visible.x = nativeEvent.contentOffset.x;
      },
    },
    chipProps: (chip: string) => ({
      onLayout: ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
        state.chips.set(chip, { x: layout.x, width: layout.width });
        if (chip === name) showFirst();
      },
    }),
  };
}

/** Where to scroll to; where the row stands already when the chip is in sight there. */
function offsetFor(chip: Span, visible: Span): number {
  if (chip.x - MARGIN < visible.x) return Math.max(0, chip.x - MARGIN);
  const end = chip.x + chip.width + MARGIN;
  return end > visible.x + visible.width ? end - visible.width : visible.x;
}
