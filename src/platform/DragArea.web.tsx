import { type KeyDownEvent, View } from "react-native";
import type { DragAreaProps } from "./contracts";
import { useDragHandlers } from "./dragHandlers";

const ARROWS: Record<string, [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};
const STEPS: Record<string, 1 | -1> = { "+": 1, "=": 1, "-": -1 };

export function DragArea({ onStart, onMove, onEnd, onStep, onNudge, style, ...view }: DragAreaProps) {
  const handlers = useDragHandlers({ onStart, onMove, onEnd });
  const keys = (onStep || onNudge) && {
    tabIndex: 0 as const,
    onKeyDown(event: KeyDownEvent) {
      const arrow = ARROWS[event.nativeEvent.key];
      const step = STEPS[event.nativeEvent.key];
      if (arrow) onNudge?.(...arrow);
      if (step) onStep?.(step);
      if (arrow || step) event.preventDefault();
    },
  };
  return <View {...view} {...handlers} {...keys} style={[DRAGGED, style]} />;
}

/** The browser would scroll the page or mark texts instead. */
const DRAGGED = { touchAction: "none", userSelect: "none" } as object;
