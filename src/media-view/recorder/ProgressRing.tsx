import { StyleSheet, View } from "react-native";
import Svg, { Circle } from "react-native-svg";
import type { Color } from "../../ui/colors";

const STROKE = 5;
/** Between the picture and the outer edge of the ring. */
const MARGIN = 10;

interface ProgressRingProps {
  /** Of the round picture inside. */
  size: number;
  /** From 0 to 1. */
  progress: number;
  color: Color;
}

/** Around a picture: fills clockwise from the top. */
export function ProgressRing({ size, progress, color }: ProgressRingProps) {
  const whole = size + 2 * MARGIN;
  const radius = size / 2 + STROKE;
  const length = 2 * Math.PI * radius;
  const ring = { cx: whole / 2, cy: whole / 2, r: radius, fill: "none", strokeWidth: STROKE };
  return (
    <View style={styles.ring}>
      <Svg width={whole} height={whole}>
        <Circle {...ring} stroke="rgba(255,255,255,0.18)" />
        <Circle
          {...ring}
          stroke={color}
          strokeLinecap="round"
          strokeDasharray={length}
          strokeDashoffset={length * (1 - Math.min(1, progress))}
          transform={`rotate(-90 ${whole / 2} ${whole / 2})`}
        />
      </Svg>
    </View>
  );
}

const styles = StyleSheet.create({
  ring: { left: -MARGIN, pointerEvents: "none", position: "absolute", top: -MARGIN },
});
