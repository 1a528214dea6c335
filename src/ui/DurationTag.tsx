import { StyleSheet, Text, View } from "react-native";
import { formatClock } from "../foundation/rules/voiceValues";
import { Icon, type IconName } from "./Icon";
import { Fonts } from "./theme";

interface DurationTagProps {
  /** Only the icon shows for a video that doesn't say. */
  ms?: number;
  icon?: IconName;
}

/** How long a video is, in the corner of its still. It takes no touches. */
export function DurationTag({ ms, icon = "videocam" }: DurationTagProps) {
  return (
    <View style={styles.tag}>
      <Icon name={icon} size={11} color="#FFFFFF" />
      {ms ? <Text style={styles.time}>{formatClock(ms / 1000)}</Text> : null}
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
