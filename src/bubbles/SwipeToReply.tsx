/*
 * Turns a sideways pan on a message row into a reply. The gesture callbacks are worklets that
 * share two values: offset moves the row and drives both arrows, and isArmed says whether letting
 * go now would answer. React state, the haptic and onReply belong to the RN thread, so the
 * worklets schedule them there. On release, onDeactivate reads isArmed before onFinalize clears it
 * and springs the row back.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { GestureDetector, usePanGesture } from "react-native-gesture-handler";
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import type { SwipeToReplyProps } from "../platform/contracts";
import { triggerHaptic } from "../ui/haptics";
import { Springs } from "../ui/theme";
import { ReplyArrow } from "./ReplyArrow";
import { arrowLook, REPLY_DISTANCE, rowOffset, SCROLL_STARTS, SWIPE_STARTS } from "./swipeDistance";

/** A drag to either side answers the message. */
export function SwipeToReply({ onReply, align, testID, style, children }: SwipeToReplyProps) {
  const offset = useSharedValue(0);
  const isArmed = useSharedValue(false);
  // Nearly all rows are never swiped, so the arrows are drawn when a swipe begins.
  const [wasSwiped, setWasSwiped] = useState(false);

  // Sideways travel of SWIPE_STARTS starts the pan; SCROLL_STARTS of travel up or down before that
  // makes it fail, which leaves the touch to scrolling.
  const pan = usePanGesture({
    testID,
    maxPointers: 1,
    activeOffsetX: [-SWIPE_STARTS, SWIPE_STARTS],
    failOffsetY: [-SCROLL_STARTS, SCROLL_STARTS],
    onActivate: () => {
      "worklet";
      scheduleOnRN(setWasSwiped, true);
    },
    onUpdate: ({ translationX }) => {
      "worklet";
      offset.value = rowOffset(translationX);
      const isFar = Math.abs(offset.value) >= REPLY_DISTANCE;
      // Updates arrive many times in a drag, so this return keeps the haptic to one for each
      // crossing outwards. Dragging back under the distance disarms silently, and going out again
      // gives another haptic.
      if (isFar === isArmed.value) return;
      isArmed.value = isFar;
      if (isFar) scheduleOnRN(triggerHaptic, "light");
    },
    onDeactivate: ({ canceled }) => {
      "worklet";
      if (isArmed.value && !canceled) scheduleOnRN(onReply);
    },
    onFinalize: () => {
      "worklet";
      isArmed.value = false;
      // Finalizing also happens when the pan never became active, and then there is nothing to
      // spring back.
      if (offset.value !== 0) offset.value = withSpring(0, Springs.snappy);
    },
  });
  const moving = useAnimatedStyle(() => ({ transform: [{ translateX: offset.value }] }));

  return (
    <GestureDetector gesture={pan}>
      <View style={style}>
        {wasSwiped && <MovingArrow side="left" offset={offset} isArmed={isArmed} />}
        {wasSwiped && <MovingArrow side="right" offset={offset} isArmed={isArmed} />}
        <Animated.View style={[align === "end" ? styles.atEnd : styles.atStart, moving]}>
          {children}
        </Animated.View>
      </View>
    </GestureDetector>
  );
}

interface MovingArrowProps {
  side: "left" | "right";
  offset: SharedValue<number>;
  isArmed: SharedValue<boolean>;
}

function MovingArrow({ side, offset, isArmed }: MovingArrowProps) {
  const growing = useAnimatedStyle(() => {
    // Each arrow gets a positive distance when the row moves away from its side: at an offset of
    // 40 the left one gets 40 and the right one -40.
    const { opacity, scale } = arrowLook(side === "left" ? offset.value : -offset.value, isArmed.value);
    return { opacity, transform: [{ scale }] };
  });
  return (
    <Animated.View style={[styles.arrow, { [side]: 4 }, growing]}>
      <ReplyArrow />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  atStart: { alignItems: "flex-start" },
  atEnd: { alignItems: "flex-end" },
  arrow: { bottom: 0, justifyContent: "center", pointerEvents: "none", position: "absolute", top: 0 },
});
