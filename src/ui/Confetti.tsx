/*
 * Throws a burst of coloured pieces over the window whenever fireConfetti is called. The call
 * raises a counter in a store, ConfettiHost sees the new number and mounts a Burst under it, and a
 * timer there takes the burst away again. One progress value drives all pieces, each of which
 * works out its own flight from it. With reduced motion the counter still rises, but no burst is
 * mounted.
 */
import { useEffect, useEffectEvent, useMemo, useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, {
  Easing,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from "react-native-reanimated";
import { create } from "zustand";
import { haptics } from "../platform/haptics";
import type { Color } from "./colors";
import { useReduceMotion } from "./useReduceMotion";

interface ConfettiStore {
  /** How many bursts were asked for since the app started. */
  shots: number;
  fire(): void;
}

export const useConfettiStore = create<ConfettiStore>()((set) => ({
  shots: 0,
  // A counter needs no reset, unlike a flag, and each new number can serve as the key of a new
  // burst.
  fire: () => set(({ shots }) => ({ shots: shots + 1 })),
}));

/** One burst over the whole window. */
export function fireConfetti() {
  useConfettiStore.getState().fire();
}

/** Once, at the root, above the screens. */
export function ConfettiHost() {
  const shots = useConfettiStore((store) => store.shots);
  const isStill = useReduceMotion();
  // The number of the burst in flight, or null for none. A further shot changes the key, so the
  // running burst is unmounted and a fresh one starts.
  const [burst, setBurst] = useState<number | null>(null);
  useEffect(() => {
    if (shots > 0 && !isStill) setBurst(shots);
  }, [shots, isStill]);

  if (burst === null) return null;
  return (
    <View aria-hidden style={[StyleSheet.absoluteFill, styles.layer]}>
      <Burst key={burst} onDone={() => setBurst(null)} />
    </View>
  );
}

/** Points in the window and seconds; upwards is negative. */
interface Piece {
  x0: number;
  vx: number;
  vy: number;
  /** In degrees, over the whole burst. */
  spin: number;
  width: number;
  height: number;
  color: Color;
  round: boolean;
}

/**
 * Split evenly between the corners, 28 each. With seven colours each comes eight times, four from
 * either side.
 */
const PIECES = 56;
const DURATION_MS = 2600;
const GRAVITY = 1500;
const COLORS = ["#7C6CFF", "#FF6B9A", "#FFC857", "#2EC4B6", "#FF8A3D", "#4F9DFF", "#A0E426"];

function Burst({ onDone }: { onDone: () => void }) {
  const { width, height } = useWindowDimensions();
  // The pieces are random, so without the memo each render would swap them in mid-flight.
  const pieces = useMemo(() => piecesFor(width, height), [width, height]);
  const progress = useSharedValue(0);
  // The host passes a new function on each render. As a dependency it would restart the animation
  // and the timer; this way the effect still calls the latest one.
  const end = useEffectEvent(onDone);

  useEffect(() => {
    haptics.play("success");
    // Linear, because progress stands for elapsed time; another easing would distort the fall.
    progress.value = withTiming(1, { duration: DURATION_MS, easing: Easing.linear });
    const timer = setTimeout(() => end(), DURATION_MS + 100);
    // Without this the timer of a replaced burst would end the one that followed it.
    return () => clearTimeout(timer);
  }, [progress]);

  return pieces.map((piece, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no identity, and never change places
    <ConfettiPiece key={index} piece={piece} progress={progress} floor={height} />
  ));
}

/** Thrown up from near both lower corners, towards the middle. */
function piecesFor(width: number, height: number): Piece[] {
  // In a window 800 high vy lies between -720 and -1160. With vy² / (2 * GRAVITY) the pieces climb
  // about 173 to 449 points above the lower edge before they fall. The spin is at most two turns
  // either way.
  return Array.from({ length: PIECES }, (_, index) => {
    const isLeft = index % 2 === 0;
    const towardsMiddle = 80 + Math.random() * 260;
    return {
      x0: (isLeft ? 0.15 : 0.85) * width,
      vx: isLeft ? towardsMiddle : -towardsMiddle,
      vy: -(0.9 + Math.random() * 0.55) * height,
      spin: (Math.random() - 0.5) * 1440,
      width: 7 + Math.random() * 5,
      height: 10 + Math.random() * 8,
      color: COLORS[index % COLORS.length],
      round: Math.random() < 0.25,
    };
  });
}

interface ConfettiPieceProps {
  piece: Piece;
  progress: SharedValue<number>;
  /** The window's height. */
  floor: number;
}

function ConfettiPiece({ piece, progress, floor }: ConfettiPieceProps) {
  const flight = useAnimatedStyle(() => {
    // Position follows from time alone, with nothing carried over between frames. Pieces start at
    // the lower edge, and those still in sight fade over the last fifth: opacity is 1 at progress
    // 0.8, 0.5 at 0.9 and 0 at the end.
    const seconds = (progress.value * DURATION_MS) / 1000;
    return {
      opacity: progress.value <= 0.8 ? 1 : (1 - progress.value) * 5,
      transform: [
        { translateX: piece.x0 + piece.vx * seconds },
        { translateY: floor + piece.vy * seconds + 0.5 * GRAVITY * seconds ** 2 },
        { rotateZ: `${piece.spin * progress.value}deg` },
        { rotateX: `${piece.spin * 0.6 * progress.value}deg` },
      ],
    };
  });
  const shape = piece.round
    ? { width: piece.width, height: piece.width, borderRadius: piece.width / 2 }
    : { width: piece.width, height: piece.height, borderRadius: 2 };
  return <Animated.View style={[styles.piece, shape, { backgroundColor: piece.color }, flight]} />;
}

const styles = StyleSheet.create({
  layer: { overflow: "hidden", pointerEvents: "none" },
  piece: { left: 0, position: "absolute", top: 0 },
});
