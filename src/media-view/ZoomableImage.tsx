import { Image, type ImageProps } from "expo-image";
import { useState } from "react";
import { StyleSheet } from "react-native";
import {
  GestureDetector,
  useCompetingGestures,
  usePanGesture,
  usePinchGesture,
  useSimultaneousGestures,
  useTapGesture,
} from "react-native-gesture-handler";
import Animated, { FadeIn, useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { scheduleOnRN } from "react-native-worklets";
import { t } from "../foundation/i18n";
import { cachePolicyFor } from "../platform/cachePolicyFor";
import { useSwipeDown } from "../ui/useSwipeDown";
import { Waiting } from "./Notice";

interface ZoomableImageProps extends Pick<ImageProps, "cachePolicy" | "onLoad" | "onError"> {
  source: { uri: string; headers?: Record<string, string> };
  /** For screen readers. */
  label: string;
  /** True from the first movement of the fingers on, until the picture is seen whole again. */
  onZoomChange?: (isZoomed: boolean) => void;
  /** Seen whole, it can be pulled down to close it. */
  onPullDown?: () => void;
}

/** What comes at once needs no word. */
const SAID_AFTER_MS = 400;
const MIN_SCALE = 1;
const MAX_SCALE = 6;
const DOUBLE_TAP_SCALE = 2.5;
/** So little larger, it was meant to be seen whole. */
const WHOLE_SCALE = 1.02;
/** Then the finger turns the page. */
const SIDEWAYS: [number, number] = [-12, 12];

/** A picture that fits into its area, until two fingers or a double tap make it larger. Then one finger moves it. */
export function ZoomableImage({
  source,
  label,
  cachePolicy = cachePolicyFor(source),
  onZoomChange,
  onPullDown,
  onLoad,
  ...events
}: ZoomableImageProps) {
  const [isLoaded, setLoaded] = useState(false);
  const [isZoomed, setZoomed] = useState(false);
  const report = (next: boolean) => {
    setZoomed(next);
    onZoomChange?.(next);
  };
  const scale = useSharedValue(1);
  const x = useSharedValue(0);
  const y = useSharedValue(0);
  /** Where the last gesture left it. */
  const saved = useSharedValue({ scale: 1, x: 0, y: 0 });

  const reset = () => {
    "worklet";
    scale.value = withTiming(1);
    x.value = withTiming(0);
    y.value = withTiming(0);
    saved.value = { scale: 1, x: 0, y: 0 };
    scheduleOnRN(report, false);
  };
  // In the browser: a finger that moves sideways turns the page, for as long as the picture is seen whole.
  const besidePages = <Config,>(config: Config): Config => ({
    ...config,
    touchAction: isZoomed ? "none" : "pan-x",
  });
  const pinch = usePinchGesture(
    besidePages({
      onActivate: () => {
        "worklet";
        scheduleOnRN(report, true); // before it grows: a pager around it must let go first
      },
      onUpdate: (event) => {
        "worklet";
        scale.value = Math.min(MAX_SCALE, Math.max(MIN_SCALE, saved.value.scale * event.scale));
      },
      onDeactivate: () => {
        "worklet";
        if (scale.value <= WHOLE_SCALE) reset();
        else saved.value = { ...saved.value, scale: scale.value };
      },
    }),
  );
  const pan = usePanGesture(
    besidePages({
      enabled: isZoomed,
      onUpdate: (event) => {
        "worklet";
        if (saved.value.scale <= 1) return;
        x.value = saved.value.x + event.translationX;
        y.value = saved.value.y + event.translationY;
      },
      onDeactivate: () => {
        "worklet";
        saved.value = { ...saved.value, x: x.value, y: y.value };
      },
    }),
  );
  const doubleTap = useTapGesture(
    besidePages({
      numberOfTaps: 2,
      onActivate: () => {
        "worklet";
        if (saved.value.scale > 1) return reset();
        scale.value = withTiming(DOUBLE_TAP_SCALE);
        saved.value = { ...saved.value, scale: DOUBLE_TAP_SCALE };
        scheduleOnRN(report, true);
      },
    }),
  );
  const { pan: pull, following } = useSwipeDown(
    () => onPullDown?.(),
    besidePages({ enabled: !isZoomed && onPullDown !== undefined, failOffsetX: SIDEWAYS, maxPointers: 1 }),
  );
  const gesture = useCompetingGestures(doubleTap, pull, useSimultaneousGestures(pinch, pan));

  const moved = useAnimatedStyle(() => ({
    transform: [{ translateX: x.value }, { translateY: y.value }, { scale: scale.value }],
  }));
  return (
    <GestureDetector gesture={gesture}>
      <Animated.View collapsable={false} style={[styles.area, following]}>
        {!isLoaded && (
          <Animated.View entering={FadeIn.delay(SAID_AFTER_MS)} style={StyleSheet.absoluteFill}>
            <Waiting text={t("Loading…")} />
          </Animated.View>
        )}
        <Animated.View style={[StyleSheet.absoluteFill, moved]}>
          <Image
            source={source}
            cachePolicy={cachePolicy}
            contentFit="contain"
            transition={150}
            accessible
            accessibilityRole="image"
            accessibilityLabel={label}
            draggable={false}
            {...events}
            onLoad={(event) => {
              setLoaded(true);
              onLoad?.(event);
            }}
            style={styles.picture}
          />
        </Animated.View>
      </Animated.View>
    </GestureDetector>
  );
}

const styles = StyleSheet.create({
  area: { flex: 1, overflow: "hidden" },
  // Android reads a picture only as fine as its view is large. This one is larger than it is drawn, so that there is
  // something to see when the person zooms.
  picture: {
    height: `${100 * DOUBLE_TAP_SCALE}%`,
    left: `${-50 * (DOUBLE_TAP_SCALE - 1)}%`,
    position: "absolute",
    top: `${-50 * (DOUBLE_TAP_SCALE - 1)}%`,
    transform: [{ scale: 1 / DOUBLE_TAP_SCALE }],
    width: `${100 * DOUBLE_TAP_SCALE}%`,
  },
});
