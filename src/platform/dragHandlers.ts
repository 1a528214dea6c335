import { useLayoutEffect, useRef, useState } from "react";
import { PanResponder } from "react-native";
import type { DragAreaProps } from "./contracts";

interface Drag extends Pick<DragAreaProps, "onStart" | "onMove"> {
  /** Before it is lifted, the system may take the finger for a gesture of its own, as the one that goes back. */
  onEnd?: (isLifted: boolean) => void;
}

/** Take every touch on the view, and keep it to its end. */
export function useDragHandlers(drag: Drag) {
  const latest = useRef(drag);
  useLayoutEffect(() => {
    latest.current = drag;
  });
  const [{ panHandlers }] = useState(() =>
    PanResponder.create({
      onStartShouldSetPanResponder: () => true,
      onMoveShouldSetPanResponder: () => true,
      onPanResponderTerminationRequest: () => false,
      onPanResponderGrant: ({ nativeEvent }) =>
        latest.current.onStart?.(nativeEvent.locationX, nativeEvent.locationY),
      onPanResponderMove: (_event, { dx, dy }) => latest.current.onMove(dx, dy),
      onPanResponderRelease: () => latest.current.onEnd?.(true),
      onPanResponderTerminate: () => latest.current.onEnd?.(false),
    }),
  );
  return panHandlers;
}
