import { StyleSheet } from "react-native";
import Animated, { FadeIn, FadeOut, ZoomIn } from "react-native-reanimated";
import { EmojiPicture } from "../ui/EmojiPicture";
import { useReduceMotion } from "../ui/useReduceMotion";

/** The emoji of a double tap, large for a moment over the middle of what was tapped. */
export function ReactionPop({ emoji }: { emoji: string }) {
  const isCalm = useReduceMotion();
  return (
    <Animated.View
      entering={isCalm ? FadeIn.duration(120) : ZoomIn.springify().damping(9)}
      exiting={FadeOut.duration(220)}
      style={styles.pop}
    >
      <EmojiPicture emoji={emoji} size={48} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  pop: {
    ...StyleSheet.absoluteFill,
    alignItems: "center",
    justifyContent: "center",
    pointerEvents: "none",
    zIndex: 2,
  },
});
