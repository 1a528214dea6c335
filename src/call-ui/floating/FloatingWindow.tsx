/*
 * Provides the frame of the floating call window: dragging, the surface that opens the call, and
 * its small round buttons. Position lives in shared values that the pan gesture changes on the UI
 * thread, while the last resting place is kept in a module variable on the JS side and outlives
 * the component. A drag follows the finger, then springs to the place that snapWindow picks, and
 * that place is handed back for the next window to start from.
 */
import { type ReactNode, useEffect, useMemo } from "react";
import { Pressable, StyleSheet, useWindowDimensions, View } from "react-native";
import { GestureDetector, usePanGesture } from "react-native-gesture-handler";
import Animated, {
  FadeIn,
  FadeOut,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { scheduleOnRN } from "react-native-worklets";
import type { Color } from "../../ui/colors";
import { Icon, type IconName } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { TapPause } from "../../ui/TapPause";
import { Radius, Shadow, Springs } from "../../ui/theme";
import { useCallTheme } from "../callScheme";
import { firstWindowPlace, snapWindow, WINDOW_HEIGHT, WINDOW_WIDTH } from "./windowPlace";

/** In both schemes: it lies on anything. */
export const WINDOW_COLOR: Color = "#161B2E";

/**
 * The velocity for snapping when no finger has thrown the window.
 */
const STILL = { x: 0, y: 0 };

/** Where the person last left it. The next call's window shows there, too. */
let restingPlace: { x: number; y: number } | null = null;

/** Lies above all screens, and goes where a finger takes it. */
export function DraggedWindow({ children }: { children: ReactNode }) {
  const { width, height } = useWindowDimensions();
  const { top, bottom, left, right } = useSafeAreaInsets();
  const area = useMemo(
    () => ({ width, height, top, bottom, left, right }),
    [width, height, top, bottom, left, right],
  );
  // A remembered place is snapped anew, because the screen may have another size or other insets
  // than when it was stored. Shared values take only their initial value from here, so later
  // renders don't move the window.
  const first = restingPlace ? snapWindow(restingPlace, STILL, area) : firstWindowPlace(area);
  const x = useSharedValue(first.x);
  const y = useSharedValue(first.y);
  const from = useSharedValue(first);

  // Brings the window back into place when the screen turns or its insets change. It also runs
  // after mounting, where it starts from the place chosen above.
  useEffect(() => {
    const place = snapWindow({ x: x.value, y: y.value }, STILL, area);
    x.value = withSpring(place.x, Springs.gentle);
    y.value = withSpring(place.y, Springs.gentle);
  }, [area, x, y]);

  // Has to run on the JS thread, since a worklet would only see its own copy of the module
  // variable.
  const rest = (place: { x: number; y: number }) => {
    restingPlace = place;
  };
  const drag = usePanGesture({
    onActivate: () => {
      "worklet";
      // Translations are counted from the start of the gesture, so the start must be held. With x
      // at 100, a translation of 30 gives 130, and a following one of 35 gives 135, not 165.
      from.value = { x: x.value, y: y.value };
    },
    onUpdate: ({ translationX, translationY }) => {
      "worklet";
      x.value = from.value.x + translationX;
      y.value = from.value.y + translationY;
    },
    onDeactivate: ({ velocityX, velocityY }) => {
      "worklet";
      // The finger's velocity goes along, so the target can depend on the throw and not only on
      // where the finger let go.
      const place = snapWindow({ x: x.value, y: y.value }, { x: velocityX, y: velocityY }, area);
      x.value = withSpring(place.x, Springs.gentle);
      y.value = withSpring(place.y, Springs.gentle);
      // Stores the target and not the current position, as the springs have only just begun to
      // move.
      scheduleOnRN(rest, place);
    },
  });
  const placed = useAnimatedStyle(() => ({ transform: [{ translateX: x.value }, { translateY: y.value }] }));

  // The outer view carries the position and the inner one the fade, so the two animations stay on
  // separate views. The rim is drawn last, over the content, and takes no touches.
  return (
    <GestureDetector gesture={drag}>
      <Animated.View style={[styles.place, placed]}>
        <Animated.View entering={FadeIn.duration(180)} exiting={FadeOut.duration(160)} style={styles.window}>
          {children}
          <View style={[StyleSheet.absoluteFill, styles.rim]} />
        </Animated.View>
      </Animated.View>
    </GestureDetector>
  );
}

interface WindowProps {
  /** For screen readers. */
  label: string;
  onOpen: () => void;
  controls?: ReactNode;
  children: ReactNode;
}

/**
 * The controls are siblings of the large pressable and not its children, so a press on a button
 * doesn't open the call as well. Their bar lets touches between the buttons through to the surface
 * beneath.
 */
export function Window({ label, onOpen, controls, children }: WindowProps) {
  return (
    <View style={styles.content}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={label}
        onPress={onOpen}
        style={StyleSheet.absoluteFill}
      >
        {children}
      </Pressable>
      {controls && <View style={styles.controls}>{controls}</View>}
    </View>
  );
}

interface SmallButtonProps {
  icon: IconName;
  label: string;
  active?: boolean;
  /**
   * Wins over active: it sets the background, keeps the icon white and turns the icon, which makes
   * a hung-up receiver of the call icon.
   */
  danger?: boolean;
  /** As with the large controls. */
  exposes?: boolean;
  onPress: () => void;
}

/**
 * Widens the touch area on each side: 32 + 2 × 6 = 44. The wrapping view is padded by as much,
 * because a hit area may be cut off at the parent's bounds, and an equal negative margin keeps the
 * layout at 32.
 */
const TOUCH_MARGIN = 6;

export function SmallButton({
  icon,
  label,
  active = false,
  danger = false,
  exposes = false,
  onPress,
}: SmallButtonProps) {
  const theme = useCallTheme();
  const plain = active ? "#FFFFFF" : "rgba(10,14,26,0.62)";
  return (
    <View style={styles.touched}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityState={{ selected: active }}
        haptic={danger ? "medium" : "selection"}
        hitSlop={TOUCH_MARGIN}
        scaleTo={0.88}
        onPress={onPress}
        style={[styles.button, { backgroundColor: danger ? theme.danger : plain }]}
      >
        <View style={danger && styles.hangUp}>
          <Icon name={icon} size={16} color={active && !danger ? "#0F1426" : "#FFFFFF"} />
        </View>
      </PressableScale>
      {exposes && <TapPause comesAlone />}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { height: WINDOW_HEIGHT, left: 0, position: "absolute", top: 0, width: WINDOW_WIDTH },
  window: {
    ...Shadow.soft,
    backgroundColor: WINDOW_COLOR,
    borderRadius: Radius.md,
    flex: 1,
    shadowColor: "#000000",
    shadowOpacity: 0.35,
  },
  content: { borderRadius: Radius.md, height: WINDOW_HEIGHT, overflow: "hidden", width: WINDOW_WIDTH },
  rim: {
    borderColor: "rgba(255,255,255,0.16)",
    borderRadius: Radius.md,
    borderWidth: 1,
    pointerEvents: "none",
  },
  controls: {
    bottom: 8,
    flexDirection: "row",
    gap: 10,
    justifyContent: "center",
    left: 0,
    pointerEvents: "box-none",
    position: "absolute",
    right: 0,
  },
  touched: { margin: -TOUCH_MARGIN, padding: TOUCH_MARGIN },
  button: { alignItems: "center", borderRadius: 16, height: 32, justifyContent: "center", width: 32 },
  hangUp: { transform: [{ rotate: "135deg" }] },
});
