import { View } from "react-native";
import type { SwipeAreaProps } from "./contracts";
import { followFinger, type Touch } from "./followFinger.web";

/** By hand: the library for gestures is a twelfth of what a page loads before it shows anything. */
export function SwipeArea({ swipe, children }: SwipeAreaProps) {
  const { activeOffsetX, failOffsetY, onActivate, onUpdate, onDeactivate } = swipe;
  const follow = (down: Touch) => {
    let isActive = false;
    followFinger(down, {
      swipeStarts: activeOffsetX[1],
      scrollStarts: failOffsetY[1],
      onMove(translationX) {
        if (!isActive) onActivate();
        isActive = true;
        onUpdate({ translationX });
      },
      onEnd: (_isCancelled, velocityX) => onDeactivate({ velocityX }),
    });
  };
  return (
    <View onPointerDown={({ nativeEvent }) => follow(nativeEvent)} style={SIDEWAYS}>
      {children}
    </View>
  );
}

/** The browser keeps the scrolling; drags to the sides come here. */
const SIDEWAYS = { touchAction: "pan-y" } as object;
