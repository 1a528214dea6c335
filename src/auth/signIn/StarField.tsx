import { useMemo } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { type CSSAnimationProperties, cubicBezier } from "react-native-reanimated";
import { Brand } from "../../ui/theme";

const COUNT = 46;
const TINTS = ["#FFFFFF", "#C9C2FF", Brand.cyan];
const CYCLE_MS = 6000;
const FAINTEST = 0.25;
const BRIGHTEST = 0.9;

const TWINKLE: CSSAnimationProperties = {
  animationName: { from: { opacity: FAINTEST }, to: { opacity: BRIGHTEST } },
  animationDuration: CYCLE_MS / 2,
  animationDirection: "alternate",
  animationIterationCount: "infinite",
  animationTimingFunction: cubicBezier(0.37, 0, 0.63, 1), // there and back, it makes a sine
};

/** The same sky at every visit. */
export function StarField({ isMoving }: { isMoving: boolean }) {
  const { width, height } = useWindowDimensions();
  const stars = useMemo(() => skyOf(width, height), [width, height]);
  return (
    <View aria-hidden style={styles.sky}>
      {stars.map(({ phase, ...look }, index) => (
        <Animated.View
          // biome-ignore lint/suspicious/noArrayIndexKey: a star is its index
          key={index}
          style={[
            styles.star,
            look,
            // A quarter of the cycle lies between the faintest moment and the middle, where the sine begins.
            isMoving
              ? { ...TWINKLE, animationDelay: -CYCLE_MS * (phase + 0.25) }
              : { opacity: brightnessAt(phase) },
          ]}
        />
      ))}
    </View>
  );
}

function skyOf(width: number, height: number) {
  return Array.from({ length: COUNT }, (_, star) => {
    const size = 1 + 2 * chance(star, 2);
    return {
      left: width * chance(star, 0),
      top: 0.9 * height * chance(star, 1),
      width: size,
      height: size,
      borderRadius: size / 2,
      backgroundColor: TINTS[Math.floor(TINTS.length * chance(star, 3))],
      phase: chance(star, 4),
    };
  });
}

function brightnessAt(phase: number) {
  return FAINTEST + (BRIGHTEST - FAINTEST) * (0.5 + 0.5 * Math.sin(2 * Math.PI * phase));
}

/** From 0 up to 1, always the same for the same star and trait. */
function chance(star: number, trait: number): number {
  const wild = Math.sin(star * 12.9898 + trait * 78.233) * 43758.5453;
  return wild - Math.floor(wild);
}

const styles = StyleSheet.create({
  sky: { ...StyleSheet.absoluteFill, overflow: "hidden", pointerEvents: "none" },
  star: { position: "absolute" },
});
