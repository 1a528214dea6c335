/*
 * Draws the reactions in the signals' store as emoji that rise, sway and fade. Each one is keyed
 * by its id, so the same emoji sent twice rises twice, on its own clock. Nothing is removed here:
 * a floater stays mounted, at the end invisible, until the store drops it.
 */
import { useEffect } from "react";
import { StyleSheet, Text, useWindowDimensions, View } from "react-native";
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { useStore } from "zustand";
import type { CallSignals, Floater } from "../../calls/signals/callSignals";
import { Fonts, Radius } from "../../ui/theme";
import { useReduceMotion } from "../../ui/useReduceMotion";

interface FloatingReactionsProps {
  signals: CallSignals;
  /** What to write below a reaction of theirs. */
  nameOf: (userId: string) => string;
}

const RISE = { duration: 2600, easing: Easing.out(Easing.quad) };
/**
 * The negative margin of half this width centres a floater on its x, a fraction of the layer's
 * width.
 */
const WIDTH = 64;

/** Reactions rise over everything, and let touches through. */
export function FloatingReactions({ signals, nameOf }: FloatingReactionsProps) {
  const floaters = useStore(signals.store, (state) => state.floaters);
  return (
    <View style={[StyleSheet.absoluteFill, styles.layer]}>
      {floaters.map((floater) => (
        <FloatingEmoji key={floater.id} floater={floater} name={nameOf(floater.from)} />
      ))}
    </View>
  );
}

function FloatingEmoji({ floater: { emoji, x }, name }: { floater: Floater; name: string }) {
  const { height } = useWindowDimensions();
  // 360 at most, less on windows under 600 high: 400 gives 240.
  const way = Math.min(360, 0.6 * height);
  const isStill = useReduceMotion();
  // With reduced motion it stands still at 0.3, where it is fully opaque, at its full scale of 1.2
  // and already lifted by 108 of 360.
  const phase = useSharedValue(isStill ? 0.3 : 0);
  useEffect(() => {
    if (!isStill) phase.value = withTiming(1, RISE);
  }, [isStill, phase]);
  // Grows from 0.6 to 1.2 by phase 0.15, and fades from 0.75 on: at 0.9 the opacity is 0.4, at 1
  // it is 0. The sway ends in the middle again.
  const rising = useAnimatedStyle(() => {
    const at = phase.value;
    return {
      opacity: at < 0.75 ? 1 : (1 - at) * 4,
      transform: [
        { translateY: -way * at },
        { translateX: Math.sin(3 * Math.PI * at) * 14 },
        { scale: 0.6 + Math.min(4 * at, 0.6) },
      ],
    };
  });
  return (
    <Animated.View style={[styles.floater, { left: `${100 * x}%` }, rising]}>
      <Text allowFontScaling={false} style={styles.emoji}>
        {emoji}
      </Text>
      {name ? (
        <View style={styles.pill}>
          <Text numberOfLines={1} style={styles.name}>
            {name}
          </Text>
        </View>
      ) : null}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  layer: { pointerEvents: "none" },
  floater: { alignItems: "center", bottom: 16, marginLeft: -WIDTH / 2, position: "absolute", width: WIDTH },
  emoji: { fontFamily: Fonts.emoji, fontSize: 38, lineHeight: 46 },
  pill: {
    backgroundColor: "rgba(0,0,0,0.45)",
    borderRadius: Radius.pill,
    maxWidth: "100%",
    paddingHorizontal: 7,
  },
  name: { color: "#FFFFFF", fontFamily: Fonts.medium, fontSize: 11, lineHeight: 16 },
});
