/*
 * Shows a video track over the whole area and lets fingers zoom, move and tap it. Scale and
 * offsets are shared values: the gesture worklets write them and the animated frame reads them, so
 * a moving picture needs no React draw. React state holds the measured size, the fit and whether
 * the picture is zoomed, which turns panning on. A pinch sets the place, a pan goes on from there,
 * and a double tap resets it or, on a whole picture, changes the fit.
 */
import type { VideoTrack } from "livekit-client";
import { type ReactNode, useEffect, useState } from "react";
import { type LayoutChangeEvent, PixelRatio, StyleSheet, useWindowDimensions } from "react-native";
import {
  GestureDetector,
  useCompetingGestures,
  useExclusiveGestures,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
  useTapGesture,
} from "react-native-gesture-handler";
import Animated, {
  FadeIn,
  FadeOut,
  useAnimatedStyle,
  useSharedValue,
  withDecay,
  withSpring,
} from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { Durations, Springs } from "../../ui/theme";
import { clamp } from "../self-view/selfViewGeometry";
import { PersonVideo } from "./PersonVideo";
import type { RoomPerson } from "./roomPeople";
import { clampPan, focalPan, maxZoom, panLimit, zoomFrame } from "./zoomGeometry";

interface MainVideoProps {
  person: RoomPerson;
  track: VideoTrack;
  /** A camera fills the window; of a screen, everything has to be seen. */
  fit: "cover" | "contain";
  /** Over the picture, but not zoomed with it. */
  cover?: ReactNode;
  /** For screen readers. */
  label: string;
  onTap: () => void;
}

/** Enlarged by so little, it was meant to be whole. */
const UNZOOMED = 1.02;

/** The large picture behind a call. Two fingers zoom it, two taps show it whole. Give it a new key for a new track. */
export function MainVideo({ person, track, fit: firstFit, cover, label, onTap }: MainVideoProps) {
  const window = useWindowDimensions();
  // The window is a first guess, until the layout tells the real size.
  const [measured, setMeasured] = useState({ width: window.width, height: window.height });
  const { width, height } = measured;
  // The prop counts on mounting only. After that, double taps change the fit, and a new prop has
  // no effect without a new key.
  const [fit, setFit] = useState(firstFit);
  const [isZoomed, setZoomed] = useState(false);
  const limit = maxZoom(measured, PixelRatio.get());

  const scale = useSharedValue(1);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  const isPinching = useSharedValue(false);
  // Place and fingers as the pinch began. Each update starts from here and not from the last
  // frame, so clamped steps don't add up.
  const pinchFrom = useSharedValue({ scale: 1, x: 0, y: 0, focalX: 0, focalY: 0 });
  const panFrom = useSharedValue({ x: 0, y: 0 });

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new size has no use for the old place
  useEffect(() => {
    // Set directly, without a spring, which also ends a spring or decay that is still running
    // towards a place in the old size.
    scale.value = 1;
    x.value = 0;
    y.value = 0;
    setZoomed(false);
  }, [width, height]);

  const unzoom = () => {
    "worklet";
    scale.value = withSpring(1, Springs.gentle);
    x.value = withSpring(0, Springs.gentle);
    y.value = withSpring(0, Springs.gentle);
  };
  const pinch = usePinchGesture({
    onActivate: ({ focalX, focalY }) => {
      "worklet";
      isPinching.value = true;
      pinchFrom.value = { scale: scale.value, x: x.value, y: y.value, focalX, focalY };
    },
    onUpdate: (event) => {
      "worklet";
      const from = pinchFrom.value;
      // The scale of the event counts from the start of the pinch: from 2, fingers spread by 1.5
      // give 3, or the limit if that is lower. The offsets below need this clamped value, as it is
      // the scale that will be shown.
      const next = clamp(from.scale * event.scale, 1, limit);
      const nextX = focalPan(from.x, from.focalX, event.focalX, width, from.scale, next);
      const nextY = focalPan(from.y, from.focalY, event.focalY, height, from.scale, next);
      scale.value = next;
      x.value = clampPan(nextX, next, width);
      y.value = clampPan(nextY, next, height);
    },
    onDeactivate: () => {
      "worklet";
      // Read before the spring starts. 1.01 goes back to whole and turns panning off; 1.02 stays.
      // React state can't be set from a worklet directly, so it is scheduled.
      const staysZoomed = scale.value >= UNZOOMED;
      if (!staysZoomed) unzoom();
      scheduleOnRN(setZoomed, staysZoomed);
    },
    onFinalize: () => {
      "worklet";
      // Finalizing also follows a pinch that was cancelled, so the flag can't stay on and block
      // the pan.
      isPinching.value = false;
    },
  });
  const pan = usePanGesture({
    enabled: isZoomed,
    averageTouches: true,
    onActivate: () => {
      "worklet";
      panFrom.value = { x: x.value, y: y.value };
    },
    onUpdate: ({ translationX, translationY }) => {
      "worklet";
      // With x at 50 and a translation of 20, the start becomes 30. The first update after the
      // pinch then gives 30 + 20 = 50, and the picture doesn't jump.
      if (isPinching.value) {
        // It goes on from where the pinch will leave the picture.
        panFrom.value = { x: x.value - translationX, y: y.value - translationY };
        return;
      }
      x.value = clampPan(panFrom.value.x + translationX, scale.value, width);
      y.value = clampPan(panFrom.value.y + translationY, scale.value, height);
    },
    onDeactivate: ({ velocityX, velocityY, canceled }) => {
      "worklet";
      // A decay started during a pinch would write to the same offsets as the pinch.
      if (isPinching.value || canceled) return;
      const limitX = panLimit(scale.value, width);
      const limitY = panLimit(scale.value, height);
      x.value = withDecay({ velocity: velocityX, clamp: [-limitX, limitX] });
      y.value = withDecay({ velocity: velocityY, clamp: [-limitY, limitY] });
    },
  });

  const toggleFit = () => setFit((now) => (now === "cover" ? "contain" : "cover"));
  const doubleTap = useTapGesture({
    numberOfTaps: 2,
    maxDelay: 250,
    onActivate: () => {
      "worklet";
      // A zoomed picture just goes back to whole and keeps its fit; it takes another double tap to
      // change that.
      if (scale.value < UNZOOMED) return scheduleOnRN(toggleFit);
      unzoom();
      scheduleOnRN(setZoomed, false);
    },
  });
  const tap = useTapGesture({
    onActivate: () => {
      "worklet";
      scheduleOnRN(onTap);
    },
  });
  // Pinch and pan may run together, and rule out the taps once active. A single tap has to wait
  // until the double tap has failed, so `onTap` comes a little late.
  const gesture = useCompetingGestures(
    useSimultaneousGestures(pinch, pan),
    useExclusiveGestures(doubleTap, tap),
  );

  const frame = useAnimatedStyle(() => zoomFrame({ width, height }, scale.value, x.value, y.value));
  const measure = ({ nativeEvent: { layout } }: LayoutChangeEvent) => {
    // An equal size would still be a new object, and draw everything once more for nothing.
    if (layout.width !== width || layout.height !== height) {
      setMeasured({ width: layout.width, height: layout.height });
    }
  };
  return (
    <GestureDetector gesture={gesture}>
      <Animated.View
        entering={FadeIn.duration(Durations.slow)}
        exiting={FadeOut.duration(Durations.base)}
        accessible
        accessibilityRole="image"
        accessibilityLabel={label}
        onLayout={measure}
        style={[StyleSheet.absoluteFill, styles.area]}
      >
        <Animated.View style={[styles.frame, frame]}>
          <PersonVideo {...{ person, track, fit }} />
        </Animated.View>
        {cover}
      </Animated.View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  area: { backgroundColor: "#000000", overflow: "hidden", userSelect: "none" },
  frame: { position: "absolute" },
});
