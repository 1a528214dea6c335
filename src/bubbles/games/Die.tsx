/*
 * Shows a die that lies on its face, or one that rolls through random faces until it lands on its
 * value. useTurning supplies the phase, and RollingDie derives from it both the movement and the
 * face to draw. The random faces are only for show and have no part in the result.
 */
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { css } from "react-native-reanimated";
import { Shadow } from "../../ui/theme";
import { ONCE, turnedBy, turningStyle, useTurning } from "./turning";

interface DieProps {
  /** The face, from 1 on; null until it is known. */
  value: number | null;
  /** Read once: a die that lies stays where it is. */
  rolling: boolean;
  size?: number;
  /**
   * Not called for a die that lies from the start.
   */
  onLanded?: () => void;
}

/**
 * The fall is drawn by HOP and fallingFrom, which bring their own durations of 600 and 800 ms.
 */
const MOTION = { turnMs: 520, leastMs: 1100, landMs: 0 };
const FACE_MS = 90;

export function Die({ value, rolling, size = 72, onLanded }: DieProps) {
  // A die without a value has to roll, whatever rolling says.
  const [isMoving] = useState(rolling || value === null);
  if (!isMoving) return <Face value={value ?? 1} size={size} />;
  return <RollingDie value={value} size={size} onLanded={onLanded} />;
}

function RollingDie({ value, size, onLanded }: Omit<DieProps, "rolling"> & { size: number }) {
  const turning = useTurning({ value, motion: MOTION, onLanded });
  const { part, isStill, phase, from } = turning;
  const [face, setFace] = useState(1);
  // Faces change only while the die turns. The cleanup runs as the phase changes, so no late tick
  // swaps the face during the fall.
  useEffect(() => {
    if (phase !== "turning") return;
    const faces = setInterval(() => setFace(1 + Math.floor(6 * Math.random())), FACE_MS);
    return () => clearInterval(faces);
  }, [phase]);

  // This stays true from landing into landed, as dropping the styles at that point would cut the
  // fall short. The last random face also remains until landed, and only then does the value
  // replace it. A die that is still takes neither animation.
  const isFalling = !isStill && (phase === "landing" || phase === "landed");
  return (
    <View ref={part}>
      <Animated.View style={isFalling && HOP}>
        <Animated.View
          style={
            isFalling ? fallingFrom(from) : turningStyle("rotate", turning, MOTION, { rest: 0, turns: 0 })
          }
        >
          <Face value={(phase === "landed" && value) || face} size={size} />
        </Animated.View>
      </Animated.View>
    </View>
  );
}

const HOP = {
  animationName: css.keyframes({
    "0%": { transform: [{ scale: 1 }] },
    "20%": { transform: [{ scale: 1.18 }] },
    "60%": { transform: [{ scale: 0.96 }] },
    "100%": { transform: [{ scale: 1 }] },
  }),
  animationDuration: 600,
  ...ONCE,
};

/** It swings back to where it lies straight. */
function fallingFrom(turns: number) {
  // Each swing goes past the straight position by less than the one before: from a quarter turn it
  // goes to -0.04, then 0.00625, then 0.
  return {
    animationName: {
      "0%": turnedBy("rotate", turns),
      "38%": turnedBy("rotate", -0.16 * turns),
      "77%": turnedBy("rotate", 0.025 * turns),
      "100%": turnedBy("rotate", 0),
    },
    animationDuration: 800,
    ...ONCE,
  };
}

/**
 * Pips sit on a grid of three by three cells, each centred in its cell. At size 72 a cell is 24
 * and a dot 12.24, which leaves a margin of 5.88; place "02" is then 5.88 from the top and 53.88
 * from the left. A value outside one to six gives a blank face.
 */
function Face({ value, size }: { value: number; size: number }) {
  const cell = size / 3;
  const dot = 0.17 * size;
  const margin = (cell - dot) / 2;
  return (
    <View aria-hidden style={[styles.face, { borderRadius: 0.22 * size, height: size, width: size }]}>
      {PIPS[value - 1]?.split(" ").map((place) => (
        <View
          key={place}
          style={[
            styles.pip,
            { borderRadius: dot / 2, height: dot, width: dot },
            { left: Number(place[1]) * cell + margin, top: Number(place[0]) * cell + margin },
          ]}
        />
      ))}
    </View>
  );
}

/** Row and column of each pip, from one to six. */
const PIPS = ["11", "00 22", "00 11 22", "00 02 20 22", "00 02 11 20 22", "00 02 10 12 20 22"];

const styles = StyleSheet.create({
  face: {
    backgroundColor: "#FFFFFF",
    // Drawn inside the edge, so that the pips count from the edge itself.
    boxShadow: "inset 0 0 0 1px rgba(0,0,0,0.08)",
    ...Shadow.soft,
    shadowColor: "#000000",
  },
  pip: { backgroundColor: "#1E1B4B", position: "absolute" },
});
