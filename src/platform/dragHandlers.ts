import { useLayoutEffect, useRef, useState } from "react";
import { PanResponder } from "react-native";
import type { DragAreaProps } from "./contracts";

/** Take every touch on the view, and keep it to its end. */
export function useDragHandlers(drag: Pick<DragAreaProps, "onStart" | "onMove" | "onEnd">) {
  const latest = useRef(drag);
  useLayoutEffect(() => {
    latest.current = drag;
  });
  const [{ panHandlers }] = useState(() => {
    const end = () => latest.current.onEnd?.();
    return PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onMoveShouldSetPanResponder: () => true,
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant: ({ nativeEvent }) =>
        latest.current.onStart?.(nativeEvent.locationX, nativeEvent.locationY),
      onPanResponderMove: (_event, { dx, dy }) => latest.current.onMove(dx, dy),
      onPanResponderRelease: end,
      onPanResponderTerminate: end,
    });
  });
  return panHandlers;
}
