import { type ComponentRef, type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import type { View } from "react-native";
import { css, cubicBezier } from "react-native-reanimated";
import { useReduceMotion } from "../../ui/useReduceMotion";
import { useSeen } from "../useSeen";

interface Motion {
  turnMs: number;
  /** So long it turns at least. */
  leastMs: number;
  landMs: number;
}

interface MovingPiece {
  /** Null until it is known. */
  value: number | null;
  motion: Motion;
  onLanded?: () => void;
}

export interface Turning {
  /** For the view around the piece. */
  part: RefObject<ComponentRef<typeof View> | null>;
  /** The person wants nothing to move. */
  isStill: boolean;
  /** It stands while nobody sees it, or nothing shall move. */
  phase: "standing" | "turning" | "landing" | "landed";
  /** Which part of a turn it had made when it began to land. */
  from: number;
}

/**
 * Turns a piece until its outcome is known, and then once to it. By the clock: the animations are keyframes, which the
 * script thread only starts and ends.
 */
export function useTurning({ value, motion, onLanded }: MovingPiece): Turning {
  const { turnMs, landMs } = motion;
  const part = useRef<ComponentRef<typeof View>>(null);
  const isDue = useIsDue(value, motion.leastMs);
  const [from, setFrom] = useState<number | null>(null);
  const [hasLanded, setLanded] = useState(false);
  const isSeen = useSeen(part, !hasLanded);
  const isStill = useReduceMotion();
  const turnsSince = useRef(0);
  const finish = useEffectEvent(() => {
    setLanded(true);
    onLanded?.();
  });

  useEffect(() => {
    if (isSeen) turnsSince.current = Date.now();
  }, [isSeen]);
  useEffect(() => {
    if (!isDue || !isSeen || hasLanded) return;
    setFrom(((Date.now() - turnsSince.current) / turnMs) % 1);
    const timer = setTimeout(() => finish(), isStill ? 0 : landMs);
    return () => clearTimeout(timer);
  }, [isDue, isSeen, hasLanded, isStill, turnMs, landMs]);

  const moving = from === null ? "turning" : "landing";
  const phase = hasLanded ? "landed" : isSeen && !isStill ? moving : "standing";
  return { part, isStill, phase, from: from ?? 0 };
}

/** Whether it has moved for long enough, and its outcome is known. */
function useIsDue(value: number | null, leastMs: number): boolean {
  const [mountedAt] = useState(Date.now);
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    if (value === null) return;
    const timer = setTimeout(setDue, mountedAt + leastMs - Date.now(), true);
    return () => clearTimeout(timer);
  }, [value, mountedAt, leastMs]);
  return isDue;
}

/** For a piece that turns by the clock's hands, and one that turns over. */
type Axis = "rotate" | "rotateY";

export function turnedBy(axis: Axis, turns: number) {
  const angle = `${turns * 360}deg`;
  return { transform: [axis === "rotate" ? { rotate: angle } : { rotateY: angle }] };
}

/** Made once: in browsers, new keyframes have the whole page looked through. */
const WHOLE_TURN = {
  rotate: css.keyframes({ from: turnedBy("rotate", 0), to: turnedBy("rotate", 1) }),
  rotateY: css.keyframes({ from: turnedBy("rotateY", 0), to: turnedBy("rotateY", 1) }),
};

/** `start` is where the piece stands at first, `rest` how much further it comes to rest after `turns` whole ones. */
export function turningStyle(
  axis: Axis,
  { phase, from }: Turning,
  { turnMs, landMs }: Motion,
  { start = 0, rest, turns }: { start?: number; rest: number; turns: number },
) {
  if (phase === "standing") return turnedBy(axis, start);
  if (phase === "landed") return turnedBy(axis, start + rest);
  if (phase === "turning") {
    return {
      animationName: WHOLE_TURN[axis],
      animationDelay: -start * turnMs,
      animationDuration: turnMs,
      animationIterationCount: "infinite" as const,
      animationTimingFunction: "linear" as const,
    };
  }
  return {
    animationName: {
      from: turnedBy(axis, start + from),
      to: turnedBy(axis, start + Math.ceil(from) + turns + rest),
    },
    animationDuration: landMs,
    ...ONCE,
    animationTimingFunction: RUN_OUT,
  };
}

/** In browsers, an animation goes on with the settings of the one before that it doesn't name itself. */
export const ONCE = {
  animationFillMode: "forwards",
  animationIterationCount: 1,
  animationTimingFunction: "ease-in-out",
} as const;

/** Slower and slower. */
const RUN_OUT = cubicBezier(0.33, 1, 0.68, 1);
