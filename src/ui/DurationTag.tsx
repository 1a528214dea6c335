import { StyleSheet, Text, View } from "react-native";
import { formatClock } from "../foundation/rules/voiceValues";
import { Icon } from "./Icon";
import { Fonts } from "./theme";

/** How long a video is, in the corner of its still. It takes no touches. */
export function DurationTag({ ms }: { ms: number }) {
  return (
    <View style={styles.tag}>
      <Icon name="videocam" size={11} color="#FFFFFF" />
      <Text style={styles.time}>{formatClock(ms / 1000)}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  tag: {
    alignItems: "center",
    backgroundColor: "rgba(0,0,0,0.55)",
    borderRadius: 8,
    bottom: 6,
    flexDirection: "row",
    gap: 3,
    left: 6,
    paddingHorizontal: 6,
    paddingVertical: 2,
    pointerEvents: "none",
    position: "absolute",
  },
  time: { color: "#FFFFFF", fontFamily: Fonts.semibold, fontSize: 11, fontVariant: ["tabular-nums"] },
});
