/*
 * Shows a coin that lies on one side, or one that flips until its value is known and then lands on
 * it. Coin picks between the two when it is mounted. The flipping one has both sides back to back,
 * half a turn apart and moved by the same turning, so that one of them faces the viewer at a time.
 */
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated from "react-native-reanimated";
import { Gradient } from "../../platform/Gradient";
import { Fonts } from "../../ui/theme";
import { turningStyle, useTurning } from "./turning";

interface CoinProps {
  /** 0 for heads, 1 for tails; null until it is known. */
  value: number | null;
  /** Read once: a coin that lies stays as it is. */
  flipping: boolean;
  size?: number;
  /**
   * Not called for a coin that lies from the start.
   */
  onLanded?: () => void;
}

const MOTION = { turnMs: 380, leastMs: 800, landMs: 900 };

export function Coin({ value, flipping, size = 76, onLanded }: CoinProps) {
  // Without a value there is no side to show, so the coin moves even if flipping is false. Keeping
  // the first answer stops a later change of props from replacing the coin in mid-flight.
  const [isMoving] = useState(flipping || value === null);
  if (!isMoving) return <Side glyph={value === 0 ? HEADS : TAILS} size={size} />;
  return <FlippingCoin value={value} size={size} onLanded={onLanded} />;
}

function FlippingCoin({ value, size, onLanded }: Omit<CoinProps, "flipping"> & { size: number }) {
  const turning = useTurning({ value, motion: MOTION, onLanded });
  // Counted in turns: tails starts half a turn round, so another half brings it to the front and
  // takes heads to the back.
  const rest = value === 1 ? 0.5 : 0;
  const turned = (start: number) => turningStyle("rotateY", turning, MOTION, { start, rest, turns: 2 });
  // The edge comes first and so lies beneath both sides; it shows when they are seen edge-on.
  return (
    <View ref={turning.part}>
      <View style={[styles.edge, { height: size, left: (size - EDGE) / 2 }]} />
      <Animated.View style={[styles.moving, turned(0)]}>
        <Side glyph={HEADS} size={size} />
      </Animated.View>
      <Animated.View style={[StyleSheet.absoluteFill, styles.moving, turned(0.5)]}>
        <Side glyph={TAILS} size={size} />
      </Animated.View>
    </View>
  );
}

/** What is seen of the coin when it stands on end. */
const EDGE = 3;
const HEADS = "👑";
const TAILS = "🪐";

function Side({ glyph, size }: { glyph: string; size: number }) {
  return (
    <Gradient
      aria-hidden
      colors={["#FFE38A", "#F4B532", "#D98E0B"]}
      style={[styles.side, { borderRadius: size / 2, height: size, width: size }]}
    >
      <View style={styles.ring} />
      <Text
        allowFontScaling={false}
        style={[styles.glyph, { fontSize: 0.42 * size, lineHeight: Math.round(0.56 * size) }]}
      >
        {glyph}
      </Text>
    </Gradient>
  );
}

const styles = StyleSheet.create({
  moving: { backfaceVisibility: "hidden" },
  edge: { backgroundColor: "#D98E0B", borderRadius: EDGE / 2, position: "absolute", width: EDGE },
  side: { alignItems: "center", boxShadow: "0 4px 8px rgba(122,75,0,0.35)", justifyContent: "center" },
  ring: {
    ...StyleSheet.absoluteFill,
    borderColor: "rgba(255,255,255,0.55)",
    borderRadius: 999,
    borderWidth: 2,
    margin: 5,
  },
  glyph: { fontFamily: Fonts.emoji },
});
