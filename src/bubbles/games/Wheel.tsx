import { memo, useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated from "react-native-reanimated";
import Svg, { Circle, G, Path, Text } from "react-native-svg";
import type { Color } from "../../ui/colors";
import { inkOn } from "../../ui/contrast";
import { Fonts } from "../../ui/theme";
import { turnedBy, turningStyle, useTurning } from "./turning";
import { restingAngle, shortLabel, slicePath } from "./wheelShape";

interface WheelProps {
  /** One for each segment. Keep it the same list, or the wheel is drawn again. */
  labels: readonly string[];
  /** The segment that wins; null until it is known. */
  value: number | null;
  /** Read once: a wheel that stands stays where it is. */
  spinning: boolean;
  size?: number;
  onLanded?: () => void;
}

export function Wheel({ labels, value, spinning, size = 200, onLanded }: WheelProps) {
  const [isMoving] = useState(spinning || value === null);
  return (
    <View
      accessible
      accessibilityRole="image"
      accessibilityLabel={labels.join(", ")}
      style={{ height: size + POINTER_RISE, paddingTop: POINTER_RISE, width: size }}
    >
      {isMoving ? (
        <SpinningDisc labels={labels} value={value} size={size} onLanded={onLanded} />
      ) : (
        <View aria-hidden style={turnedBy("rotate", restingAngle(value ?? 0, labels.length, 0) / 360)}>
          <Disc labels={labels} size={size} />
        </View>
      )}
      <Svg width={24} height={24} style={[styles.pointer, { left: size / 2 - 12 }]}>
        <Path d="M2 2H22L12 22Z" fill={INK} stroke="#FFFFFF" strokeWidth={2} strokeLinejoin="round" />
      </Svg>
    </View>
  );
}

function SpinningDisc({ labels, value, size, onLanded }: Omit<WheelProps, "spinning"> & { size: number }) {
  const turning = useTurning({ value, motion: MOTION, onLanded });
  const rest = restingAngle(value ?? 0, labels.length, 0) / 360;
  return (
    <View ref={turning.part} aria-hidden>
      <Animated.View style={turningStyle("rotate", turning, MOTION, { rest, turns: 4 })}>
        <Disc labels={labels} size={size} />
      </Animated.View>
    </View>
  );
}

const MOTION = { turnMs: 900, leastMs: 700, landMs: 3400 };

const Disc = memo(function Disc({ labels, size }: { labels: readonly string[]; size: number }) {
  const center = size / 2;
  const radius = center - 4;
  const slice = 360 / labels.length;
  const colorOf = (index: number) => COLORS[index % COLORS.length];
  return (
    <Svg width={size} height={size}>
      <Circle cx={center} cy={center} r={radius + 3} fill="#FFFFFF" />
      {labels.length === 1 ? (
        <Circle cx={center} cy={center} r={radius} fill={colorOf(0)} />
      ) : (
        labels.map((_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two segments may say the same, and none changes places
          <Path key={index} d={slicePath(index, slice, center, radius)} fill={colorOf(index)} />
        ))
      )}
      {labels.map((label, index) => (
        <Label
          // biome-ignore lint/suspicious/noArrayIndexKey: as above
          key={index}
          {...{ place: index, count: labels.length, size }}
          text={shortLabel(label)}
          color={colorOf(index)}
        />
      ))}
      <Circle cx={center} cy={center} r={0.09 * size} fill="#FFFFFF" />
      <Circle cx={center} cy={center} r={0.05 * size} fill={INK} />
    </Svg>
  );
});

interface LabelProps {
  text: string;
  /** Of the segment. */
  color: Color;
  place: number;
  count: number;
  size: number;
}

function Label({ text, color, place, count, size }: LabelProps) {
  const center = size / 2;
  const out = 0.6 * (center - 4);
  const fontSize = count > 8 ? 10 : 12;
  const middle = ((place + 0.5) * 360) / count;
  // Across a narrow segment there is no room: there it runs from the hub to the rim.
  const isAcross = count <= MOST_ACROSS;
  const position = isAcross
    ? { rotation: middle, x: center, y: center - out }
    : { rotation: middle - 90, x: center + out, y: center + 0.35 * fontSize };
  const { rotation, ...at } = position;
  return (
    <G rotation={rotation} origin={`${center}, ${center}`}>
      <Text {...at} fill={inkOn(color)} fontFamily={Fonts.bold} fontSize={fontSize} textAnchor="middle">
        {text}
      </Text>
    </G>
  );
}

/** With more segments than this, labels would overlap. */
const MOST_ACROSS = 5;

const INK = "#1E1B4B";
const COLORS: Color[] = [
  "#7C6CFF",
  "#FF6B9A",
  "#FFC857",
  "#2EC4B6",
  "#FF8A3D",
  "#4F9DFF",
  "#A0E426",
  "#C084FC",
];
/** How far the pointer stands out above the disc. */
const POINTER_RISE = 10;

const styles = StyleSheet.create({
  pointer: { position: "absolute", top: -2 },
});
