import { StyleSheet, View } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import { partOver, type SlideTime } from "../wrapped/useSlides";
import { WHITE } from "../wrapped/words";
import { Spacing } from "./theme";

interface ProgressBarsProps extends SlideTime {
  count: number;
}

/** One for each slide. */
export function ProgressBars({ count, index, position }: ProgressBarsProps) {
  return (
    <View aria-hidden style={styles.bars}>
      {Array.from({ length: count }, (_, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a slide is its place
        <View key={place} style={styles.track}>
          {place < index && <View style={styles.fill} />}
          {place === index && <RunningFill index={index} position={position} />}
        </View>
      ))}
    </View>
  );
}

function RunningFill({ index, position }: SlideTime) {
  const fill = useAnimatedStyle(() => ({ width: `${partOver(position.value, index) * 100}%` }), [index]);
  return <Animated.View style={[styles.fill, fill]} />;
}

const styles = StyleSheet.create({
  bars: { flexDirection: "row", gap: Spacing.one },
  track: {
    backgroundColor: "rgba(255,255,255,0.3)",
    borderRadius: 2,
    flex: 1,
    height: 3,
    overflow: "hidden",
  },
  fill: { backgroundColor: WHITE, height: "100%" },
});
