import { type ReactNode, useEffect, useMemo, useState } from "react";
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from "react-native";
import Animated, {
  Easing,
  FadeInDown,
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withTiming,
} from "react-native-reanimated";
import { locale } from "../foundation/i18n";
import { FittingText } from "../platform/FittingText";
import { useReduceMotion } from "../ui/useReduceMotion";
import { WHITE } from "./words";

interface InProps {
  /** In ms, after the slide came up. */
  delay?: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Lets its content come in. */
export function In({ delay = 0, style, children }: InProps) {
  return (
    <Animated.View entering={FadeInDown.duration(450).delay(delay)} style={[styles.entrance, style]}>
      {children}
    </Animated.View>
  );
}

const COUNTING_MS = 900;

interface CountUpProps {
  value: number;
  /** That of the `In` around it: counting begins when it comes in sight. */
  delay: number;
  style: StyleProp<TextStyle>;
}

/** A number that counts up from 0. */
export function CountUp({ value, delay, style }: CountUpProps) {
  const numbers = useMemo(() => new Intl.NumberFormat(locale()), []);
  const part = useCounting(value, delay);
  const isCounting = part < 1;
  // The full number keeps the place from the start, and is what screen readers read.
  return (
    <View>
      <FittingText style={[style, isCounting && styles.unseen]}>{numbers.format(value)}</FittingText>
      {isCounting && (
        <View aria-hidden style={StyleSheet.absoluteFill}>
          <FittingText style={style}>{numbers.format(Math.round(value * part))}</FittingText>
        </View>
      )}
    </View>
  );
}

/** From 0 to 1, ever slower. */
function useCounting(value: number, delay: number): number {
  const isStill = useReduceMotion();
  const [part, setPart] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another number is counted anew
  useEffect(() => {
    if (isStill) return;
    const startsAt = performance.now() + delay;
    const count = () => {
      const time = clamp((performance.now() - startsAt) / COUNTING_MS);
      setPart(1 - (1 - time) ** 3);
      if (time < 1) frame = requestAnimationFrame(count);
    };
    let frame = requestAnimationFrame(count);
    return () => cancelAnimationFrame(frame);
  }, [value, delay, isStill]);
  return isStill ? 1 : part;
}

function clamp(part: number) {
  return Math.min(1, Math.max(0, part));
}

const GROWING = { duration: 700, easing: Easing.out(Easing.cubic) };
/** In percent: less could not be seen. */
const LEAST_FILL = 4;

/** A track filled to a share of its width. */
export function Bar({ share, delay }: { share: number; delay: number }) {
  const filled = useSharedValue(0);
  useEffect(() => {
    filled.value = withDelay(delay, withTiming(share, GROWING));
  }, [filled, share, delay]);
  const fill = useAnimatedStyle(() => ({ width: `${Math.max(LEAST_FILL, filled.value * 100)}%` }));
  return (
    <View style={styles.track}>
      <Animated.View style={[styles.fill, fill]} />
    </View>
  );
}

const styles = StyleSheet.create({
  entrance: { maxWidth: "100%" },
  unseen: { color: "transparent", textShadowColor: "transparent" },
  track: { backgroundColor: "rgba(255,255,255,0.22)", borderRadius: 4, height: 8, overflow: "hidden" },
  fill: { backgroundColor: WHITE, borderRadius: 4, height: "100%" },
});
