import { useMemo, useState } from "react";
import { useAnimatedStyle, useSharedValue, withSpring } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import type { Swipe } from "../../platform/contracts";
import { triggerHaptic } from "../../ui/haptics";
import { PANEL_WIDTH } from "./SwipeActions";
import type { RowHandle } from "./useOneOpenRow";

/** The row moves half as far as the finger. */
const FRICTION = 2;
const OPEN_DISTANCE = 38;
/** In seconds: a quick flick reaches as far as it would have moved by then. */
const TOSS = 0.05;
const SETTLE = { damping: 34, mass: 0.8, overshootClamping: true, stiffness: 340 };

/** A row that a finger pulls aside. `onOpen` must stay the same. */
export function useSwipe(onOpen: (row: RowHandle) => void) {
  /** Above 0 the actions at the left edge show, below 0 those at the right. */
  const offset = useSharedValue(0);
  const start = useSharedValue(0);
  const [state, setState] = useState<"closed" | "moving" | "open">("closed");

  const row = useMemo(
    () => ({
      close() {
        offset.value = withSpring(0, SETTLE, (isDone) => {
          "worklet";
          if (isDone) scheduleOnRN(setState, "closed");
        });
      },
      /** At once. */
      reset() {
        offset.value = 0;
        setState("closed");
      },
    }),
    [offset],
  );

  // Every list row has a gesture: a new record at each drawing would set them all up anew.
  const swipe = useMemo((): Swipe => {
    const settle = (target: number) => {
      if (target === 0) return row.close();
      offset.value = withSpring(target, SETTLE);
      setState("open");
      triggerHaptic("selection");
      onOpen(row);
    };
    return {
      activeOffsetX: [-10, 10],
      failOffsetY: [-10, 10],
      onActivate: () => {
        "worklet";
        start.value = offset.value;
        scheduleOnRN(setState, "moving");
      },
      onUpdate: ({ translationX }) => {
        "worklet";
        const moved = start.value + translationX / FRICTION;
        offset.value = Math.max(-PANEL_WIDTH, Math.min(PANEL_WIDTH, moved));
      },
      onDeactivate: ({ velocityX }) => {
        "worklet";
        const moved = offset.value - start.value + (TOSS * velocityX) / FRICTION;
        scheduleOnRN(settle, restingPlace(start.value, moved));
      },
    };
  }, [row, onOpen, offset, start]);

  const moving = useAnimatedStyle(() => ({ transform: [{ translateX: offset.value }] }));
  return { swipe, offset, moving, state, row };
}

/** An open row closes when it is pulled back; it never goes over to the other side at once. */
function restingPlace(from: number, moved: number): number {
  "worklet";
  if (from !== 0) return from * moved < 0 && Math.abs(moved) > OPEN_DISTANCE ? 0 : from;
  return Math.abs(moved) > OPEN_DISTANCE ? Math.sign(moved) * PANEL_WIDTH : 0;
}
