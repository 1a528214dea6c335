/*
 * Keeps a small window in a corner of its bounds, or parked beyond a side of the screen. React
 * state holds the choices (corner, size, tucked side), from which each render works out a goal;
 * shared values hold where the window is now. Gestures move the shared values directly, start the
 * closing spring with the finger's speed, note its target in `aim`, and only then report the
 * choice to React. The effect springs to the goal only if `aim` differs, so it leaves a fling
 * alone but follows new bounds, keys and screen reader actions.
 */
import { type ReactNode, useEffect, useMemo, useState } from "react";
import { type KeyDownEvent, StyleSheet, View } from "react-native";
import {
  GestureDetector,
  useCompetingGestures,
  useExclusiveGestures,
  usePanGesture,
  usePinchGesture,
  useTapGesture,
} from "react-native-gesture-handler";
import Animated, {
  FadeOut,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  ZoomIn,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { t } from "../../foundation/i18n";
import { triggerHaptic } from "../../ui/haptics";
import { Durations, Radius, Springs } from "../../ui/theme";
import {
  type Bounds,
  type Corner,
  clamp,
  cornerOrigin,
  fitEdge,
  nearestCorner,
  nearestSize,
  type Side,
  type Size,
  selfViewEdges,
  selfViewSize,
  tuckedOrigin,
  tuckSide,
  untuckCorner,
} from "./selfViewGeometry";
import { UntuckTab } from "./UntuckTab";

interface SelfViewProps {
  children: ReactNode;
  /** The room in which it may rest. */
  bounds: Bounds;
  /**
   * Dragging and tucking are measured against the whole screen, resting places against the bounds
   * inside it.
   */
  screen: Size;
  landscape: boolean;
  /** What it shows, for screen readers. */
  label: string;
  /** Of the tab that brings it back. */
  tabLabel: string;
  onTap?: () => void;
  tapLabel?: string;
  /** Whatever the person does with it. */
  onTouch: () => void;
  /**
   * Read on the first render only; a later change moves nothing.
   */
  initialCorner?: Corner;
}

/** The window with one's own picture. It is dragged and flung from corner to corner, resized, and put away at a side. */
export function SelfView(props: SelfViewProps) {
  const { children, bounds, screen, landscape, label, tabLabel, onTap, tapLabel, onTouch } = props;
  const shortSide = Math.min(screen.width, screen.height);
  const edges = useMemo(() => selfViewEdges(shortSide), [shortSide]);
  const [corner, setCorner] = useState(props.initialCorner ?? "top-right");
  const [sizeIndex, setSizeIndex] = useState(1);
  const [tucked, setTucked] = useState<{ side: Side; y: number } | null>(null);
  /** It has come to rest beyond the edge, where nobody sees it. */
  const [isParked, setParked] = useState(false);
  /** Each end of a gesture has it look again whether it is where it belongs. */
  const [releases, setReleases] = useState(0);

  // Little room shrinks the edge but not the chosen index, so the window grows back once there is
  // room. The index stays in range, as resize clamps it and nearestSize returns one from the list.
  const edge = fitEdge(edges[sizeIndex]!, bounds, landscape);
  const size = selfViewSize(edge, landscape);
  const home = cornerOrigin(corner, bounds, size);
  const goal = tucked ? tuckedOrigin(tucked.side, screen.width, size.width, tucked.y) : home;

  // The initial values count once. As `aim` starts out equal to them, the first effect finds
  // nothing to do and the window appears in its corner without flying there.
  const x = useSharedValue(home.x);
  const y = useSharedValue(home.y);
  const currentEdge = useSharedValue(edge);
  const isHeld = useSharedValue(false);
  const start = useSharedValue({ x: 0, y: 0, edge });
  /** Where it is on its way to. */
  const aim = useSharedValue({ ...home, edge });

  const park = () => setParked(true);
  const isTucked = tucked !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: see `releases`
  useEffect(() => {
    if (isHeld.value) return; // a finger has it
    const { x: aimX, y: aimY, edge: aimEdge } = aim.value;
    // Equal targets mean that a spring is already on its way or done. Starting another would throw
    // away the speed of the fling.
    if (aimX === goal.x && aimY === goal.y && aimEdge === edge) return;
    aim.value = { x: goal.x, y: goal.y, edge };
    x.value = withSpring(goal.x, Springs.snappy, (isAtRest) => {
      "worklet";
      // A spring that was interrupted reports false, so a window caught on its way out isn't taken
      // off the screen.
      if (isAtRest && isTucked) scheduleOnRN(park);
    });
    y.value = withSpring(goal.y, Springs.snappy);
    currentEdge.value = withSpring(edge, Springs.snappy);
  }, [goal.x, goal.y, edge, isTucked, releases]);

  const tuck = (side: Side) => {
    triggerHaptic("light");
    // The height at which it left is kept, for the tab to stand there and for untuck to choose
    // between top and bottom.
    setTucked({ side, y: y.value });
    onTouch();
  };
  const untuck = () => {
    if (!tucked) return;
    // The shared values outlive parking, so the window mounts again beyond the edge and the effect
    // springs it into this corner.
    setCorner(untuckCorner(tucked.side, tucked.y, size.height, bounds));
    setParked(false);
    setTucked(null);
    onTouch();
  };
  const resize = (index: number) => {
    // Bigger at the largest size and smaller at the smallest change nothing: index 3 of three
    // sizes becomes 2, and -1 becomes 0.
    setSizeIndex(clamp(index, 0, edges.length - 1));
    onTouch();
  };

  const hold = () => {
    "worklet";
    isHeld.value = true;
    // Updates report the way since the gesture began, so they are added to this snapshot and not
    // to the last frame.
    start.value = { x: x.value, y: y.value, edge: currentEdge.value };
    scheduleOnRN(onTouch);
  };
  const letGo = () => {
    "worklet";
    // onFinalize also runs for gestures that never became active, such as a pan that ended as a
    // tap. Those held nothing.
    if (!isHeld.value) return;
    isHeld.value = false;
    // The time only serves as a new value that makes the effect run again, for whatever it skipped
    // while the window was held.
    scheduleOnRN(setReleases, Date.now());
  };
  const drag = usePanGesture({
    maxPointers: 1,
    onActivate: () => {
      "worklet";
      hold();
    },
    onUpdate: ({ translationX, translationY }) => {
      "worklet";
      const { height } = selfViewSize(currentEdge.value, landscape);
      x.value = start.value.x + translationX;
      // Up and down it stays on the screen; sideways it is free, or it could not be pushed over an
      // edge.
      y.value = clamp(start.value.y + translationY, 0, screen.height - height);
    },
    onDeactivate: ({ velocityX, velocityY, canceled }) => {
      "worklet";
      if (canceled) {
        // The phone took the finger for something else. The window isn't where it aims at, so it will go home.
        aim.value = { x: x.value, y: y.value, edge: currentEdge.value };
        return;
      }
      const now = selfViewSize(currentEdge.value, landscape);
      // Asked before the corners, because nearestCorner always finds one. At 100 wide and a left
      // bound of 16, letting go at -40 without speed leaves 44 in sight, under the 45 percent
      // needed, so it tucks left.
      const side = tuckSide(x.value, velocityX, bounds, now.width);
      if (side) {
        const to = tuckedOrigin(side, screen.width, now.width, y.value);
        aim.value = { ...to, edge: currentEdge.value };
        x.value = withSpring(to.x, { ...Springs.snappy, velocity: velocityX }, (isAtRest) => {
          "worklet";
          if (isAtRest) scheduleOnRN(park);
        });
        // This branch gives y no spring, so the y that tuck reads is still the one in `aim`.
        scheduleOnRN(tuck, side);
        return;
      }
      const next = nearestCorner({ x: x.value, y: y.value }, { x: velocityX, y: velocityY }, bounds, now);
      const to = cornerOrigin(next, bounds, now);
      aim.value = { ...to, edge: currentEdge.value };
      x.value = withSpring(to.x, { ...Springs.snappy, velocity: velocityX });
      y.value = withSpring(to.y, { ...Springs.snappy, velocity: velocityY });
      // Sent before onFinalize lets go, so that the effect then sees the new corner as its goal
      // and not the old one.
      scheduleOnRN(setCorner, next);
    },
    onFinalize: () => {
      "worklet";
      letGo();
    },
  });

  const pinch = usePinchGesture({
    onActivate: () => {
      "worklet";
      hold();
    },
    onUpdate: ({ scale }) => {
      "worklet";
      // Gives a little beyond the smallest and largest size: with edges 86, 108 and 151 it goes
      // from 73.1 to 173.65, and snaps back on release.
      const next = clamp(start.value.edge * scale, edges[0]! * 0.85, edges[edges.length - 1]! * 1.15);
      // The corner stays put while the window grows or shrinks away from it.
      const place = cornerOrigin(corner, bounds, selfViewSize(next, landscape));
      currentEdge.value = next;
      x.value = place.x;
      y.value = place.y;
    },
    onDeactivate: () => {
      "worklet";
      // Compared with the full sizes, then fitted as in render, so `aim` matches the goal. With
      // 86, 108 and 151, an edge of 129 goes to 108 and one of 130 to 151.
      const index = nearestSize(currentEdge.value, edges);
      const next = fitEdge(edges[index]!, bounds, landscape);
      const to = cornerOrigin(corner, bounds, selfViewSize(next, landscape));
      aim.value = { ...to, edge: next };
      currentEdge.value = withSpring(next, Springs.snappy);
      x.value = withSpring(to.x, Springs.snappy);
      y.value = withSpring(to.y, Springs.snappy);
      scheduleOnRN(setSizeIndex, index);
    },
    onFinalize: () => {
      "worklet";
      letGo();
    },
  });

  const nextSize = () => {
    triggerHaptic("selection");
    // Wraps around, unlike resize: 1, 2, 0, 1.
    resize((sizeIndex + 1) % edges.length);
  };
  const tapped = () => {
    onTap?.();
    onTouch();
  };
  const doubleTap = useTapGesture({
    numberOfTaps: 2,
    maxDelay: 250,
    onActivate: () => {
      "worklet";
      scheduleOnRN(nextSize);
    },
  });
  const tap = useTapGesture({
    onActivate: () => {
      "worklet";
      scheduleOnRN(tapped);
    },
  });
  // The first of drag, pinch and taps to become active cancels the rest. The single tap waits
  // until the double tap has failed, or each double tap would count as a tap first.
  const gesture = useCompetingGestures(drag, pinch, useExclusiveGestures(doubleTap, tap));

  // Laid out, not transformed: phones draw a transformed picture of a call in the wrong place.
  const place = useAnimatedStyle(() => ({
    left: x.value,
    top: y.value,
    ...selfViewSize(currentEdge.value, landscape),
  }));

  const ownSide = corner.endsWith("left") ? "left" : "right";
  // One table for screen readers and keys. "activate" exists only with both onTap and tapLabel.
  const actions: Record<string, { label: string; run: () => void }> = {
    ...(onTap && tapLabel && { activate: { label: tapLabel, run: tapped } }),
    bigger: { label: t("Make it bigger"), run: () => resize(sizeIndex + 1) },
    smaller: { label: t("Make it smaller"), run: () => resize(sizeIndex - 1) },
    tuck: { label: t("Tuck it away"), run: () => tuck(ownSide) },
  };
  const onKeyDown = (event: KeyDownEvent) => {
    const action = actions[KEYS[event.nativeEvent.key] ?? ""];
    // Keys without an action return before preventDefault, so the browser can still use them.
    if (!action) return;
    event.preventDefault();
    action.run();
  };

  return (
    <>
      {!isParked && (
        <GestureDetector gesture={gesture}>
          <Animated.View
            accessible
            accessibilityRole="button"
            accessibilityLabel={label}
            accessibilityActions={Object.entries(actions).map(([name, action]) => ({
              name,
              label: action.label,
            }))}
            onAccessibilityAction={({ nativeEvent }) => actions[nativeEvent.actionName]?.run()}
            tabIndex={0}
            onKeyDown={onKeyDown}
            exiting={FadeOut.duration(Durations.fast)}
            style={[styles.window, place]}
          >
            <Animated.View entering={ZoomIn.springify().damping(14)} style={styles.card}>
              {children}
              <View style={[StyleSheet.absoluteFill, styles.border]} />
            </Animated.View>
          </Animated.View>
        </GestureDetector>
      )}
      {tucked && (
        <UntuckTab
          side={tucked.side}
          label={tabLabel}
          middle={tucked.y + size.height / 2}
          {...{ bounds, screen }}
          onPress={untuck}
        />
      )}
    </>
  );
}

/**
 * The values must be names from `actions`.
 */
const KEYS: Record<string, string> = {
  ...{ Enter: "activate", " ": "activate", "+": "bigger", "=": "bigger", "-": "smaller", Delete: "tuck" },
};

const styles = StyleSheet.create({
  window: {
    borderRadius: Radius.lg,
    position: "absolute",
    // For browsers: a double tap would mark it, and what lies below would be painted anew with each move.
    userSelect: "none",
    willChange: "transform",
  },
  card: { backgroundColor: "#000000", borderRadius: Radius.lg, flex: 1, overflow: "hidden" },
  border: {
    borderColor: "rgba(255,255,255,0.5)",
    borderRadius: Radius.lg,
    borderWidth: 2,
    pointerEvents: "none",
  },
});
