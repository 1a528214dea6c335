/*
 * Draws the tab that stands at the side where the window was put away, at the window's height as
 * far as the bounds allow. It decides nothing itself: a press goes to onPress, and whoever renders
 * it takes it away again.
 */
import { StyleSheet } from "react-native";
import Animated, { FadeOut, SlideInLeft, SlideInRight } from "react-native-reanimated";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { Durations, Radius, Spacing } from "../../ui/theme";
import { type Bounds, clamp, type Side, type Size } from "./selfViewGeometry";

interface UntuckTabProps {
  side: Side;
  label: string;
  /** How far down the window stood. */
  middle: number;
  bounds: Bounds;
  screen: Size;
  onPress: () => void;
}

/**
 * Used for the style as well as for centring and clamping, which would be off if the two differed.
 */
const HEIGHT = 64;

/** Stays in sight of a window that was put away, and brings it back. */
export function UntuckTab({ side, label, middle, bounds, screen, onPress }: UntuckTabProps) {
  const isLeft = side === "left";
  // Goes Spacing.three beyond the bounds towards the screen's edge, but never past it. `right`
  // counts from the right edge, hence the subtraction.
  const beside = isLeft
    ? { left: Math.max(0, bounds.left - Spacing.three) }
    : { right: Math.max(0, screen.width - bounds.right - Spacing.three) };
  // With bounds from 100 to 600, a middle of 110 gives 78 and is held at 100; 590 gives 558 and is
  // held at 536.
  const top = clamp(middle - HEIGHT / 2, bounds.top, bounds.bottom - HEIGHT);
  return (
    <Animated.View
      entering={(isLeft ? SlideInLeft : SlideInRight).duration(Durations.base)}
      exiting={FadeOut.duration(Durations.fast)}
      style={[styles.place, beside, { top }]}
    >
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={label}
        haptic="selection"
        hitSlop={12}
        onPress={onPress}
        style={[styles.tab, isLeft ? styles.left : styles.right]}
      >
        <Icon name="videocam" size={16} color="#FFFFFF" />
      </PressableScale>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  place: { position: "absolute" },
  tab: {
    alignItems: "center",
    backgroundColor: "rgba(17,23,40,0.85)",
    borderColor: "rgba(255,255,255,0.18)",
    borderWidth: StyleSheet.hairlineWidth,
    height: HEIGHT,
    justifyContent: "center",
    width: 30,
  },
  left: { borderBottomRightRadius: Radius.md, borderTopRightRadius: Radius.md },
  right: { borderBottomLeftRadius: Radius.md, borderTopLeftRadius: Radius.md },
});
