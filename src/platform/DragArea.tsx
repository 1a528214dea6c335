import { View } from "react-native";
import type { DragAreaProps } from "./contracts";
import { useDragHandlers } from "./dragHandlers";

const STEPS = [{ name: "increment" }, { name: "decrement" }];

/** Something to drag about inside a page. */
export function DragArea({ onStart, onMove, onEnd, onStep, onNudge: _, ...view }: DragAreaProps) {
  const handlers = useDragHandlers({ onStart, onMove, onEnd });
  return (
    <View
      {...view}
      {...handlers}
      accessibilityActions={onStep && STEPS}
      onAccessibilityAction={({ nativeEvent }) => onStep?.(nativeEvent.actionName === "increment" ? 1 : -1)}
    />
  );
}
