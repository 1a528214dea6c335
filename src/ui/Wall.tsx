import { type ReactNode, useEffect, useLayoutEffect } from "react";
import { StyleSheet } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { create } from "zustand";
import { backButton } from "../platform/backButton";
import { InertView } from "../platform/InertView";
import { useTheme } from "./theme";

interface WallProps {
  /** Of those that stand at the same time, the highest is seen. */
  level: number;
  /** What it is, for screen readers. */
  label: string;
  children?: ReactNode;
}

/** Levels of the walls that stand. */
const useWalls = create<{ levels: number[] }>()(() => ({ levels: [] }));

/** A page over the whole app that nothing gets past: no back button, no screen reader, no Tab key. */
export function Wall({ level, label, children }: WallProps) {
  const theme = useTheme();
  const isCovered = useWalls(({ levels }) => levels.some((other) => other > level));
  useWall(level);
  useEffect(() => backButton.hold(), []);

  return (
    <Animated.View
      entering={FadeIn.duration(160)}
      exiting={FadeOut.duration(220)}
      role="dialog"
      aria-modal
      aria-label={label}
      style={[styles.wall, { backgroundColor: theme.background, elevation: level, zIndex: level }]}
    >
      <InertView isInert={isCovered} style={styles.fill}>
        {children}
      </InertView>
    </Animated.View>
  );
}

/** For a wall of another look: as long as it stands, nothing gets past it to what is lower. */
export function useWall(level: number, isStanding = true) {
  useLayoutEffect(() => {
    if (!isStanding) return;
    useWalls.setState(({ levels }) => ({ levels: [...levels, level] }));
    return () => useWalls.setState(({ levels }) => ({ levels: without(levels, level) }));
  }, [level, isStanding]);
}

/** Around the screens that walls stand before. */
export function BehindWalls({ children }: { children: ReactNode }) {
  const isCovered = useWalls(({ levels }) => levels.length > 0);
  return (
    <InertView isInert={isCovered} style={styles.fill}>
      {children}
    </InertView>
  );
}

function without(levels: number[], level: number) {
  const index = levels.indexOf(level);
  return levels.filter((_, other) => other !== index);
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  wall: StyleSheet.absoluteFill,
});
