import { type PanGestureConfig, usePanGesture } from "react-native-gesture-handler";
import { useAnimatedStyle, useSharedValue, withSpring } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";

const CLOSE_DISTANCE = 120;
/** Points per second. */
const CLOSE_VELOCITY = 900;

/** The page follows the finger down and shrinks; let go far or fast enough, it closes. */
export function useSwipeDown(onClose: () => void, limits: PanGestureConfig = {}) {
  const drag = useSharedValue(0);
  const config: PanGestureConfig = {
    activeOffsetY: [-12, 12],
    onUpdate: (event) => {
      "worklet";
      drag.value = Math.max(0, event.translationY);
    },
    onDeactivate: (event) => {
      "worklet";
      const isFarOrFast = drag.value > CLOSE_DISTANCE || event.velocityY > CLOSE_VELOCITY;
      if (isFarOrFast && !event.canceled) scheduleOnRN(onClose);
      else drag.value = withSpring(0, { damping: 18 });
    },
  };
  const pan = usePanGesture(Object.assign(config, limits)); // the plugin for worklets refuses a spread here
  const following = useAnimatedStyle(() => ({
    borderRadius: Math.min(drag.value / 4, 28),
    transform: [{ translateY: drag.value }, { scale: 1 - Math.min(drag.value, 300) / 1500 }],
  }));
  return { pan, following };
}
