/*
 * Lays one emoji over the middle of its parent and calls onEnd when its time is up; the parent is
 * expected to take it away then.
 */
import { useEffect, useEffectEvent } from "react";
import { StyleSheet, Text } from "react-native";
import Animated, { FadeOut, ZoomIn } from "react-native-reanimated";
import { Fonts } from "../../ui/theme";

const SHOWN_MS = 900;

/** The emoji just reacted with, large for a moment. */
export function Burst({ emoji, onEnd }: { emoji: string; onEnd: () => void }) {
  // Keeps the timer on the newest onEnd without starting it again at each render. Another emoji
  // doesn't restart it either: that takes a new mount.
  const end = useEffectEvent(onEnd);
  useEffect(() => {
    const timer = setTimeout(() => end(), SHOWN_MS);
    // If it is removed early, onEnd is not called.
    return () => clearTimeout(timer);
  }, []);
  return (
    <Animated.View
      aria-hidden
      entering={ZoomIn.springify().damping(9)}
      exiting={FadeOut.duration(400)}
      style={[StyleSheet.absoluteFill, styles.middle]}
    >
      <Text allowFontScaling={false} style={styles.emoji}>
        {emoji}
      </Text>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  middle: { alignItems: "center", justifyContent: "center", pointerEvents: "none" },
  emoji: { fontFamily: Fonts.emoji, fontSize: 120, lineHeight: 150 },
});
