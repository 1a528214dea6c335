import { StyleSheet, View } from "react-native";
import { Icon } from "./Icon";

/** In the middle of its parent, over the still of a video. It takes no touches. */
export function PlayBadge({ size = 48 }: { size?: number }) {
  return (
    <View style={[StyleSheet.absoluteFill, styles.center]}>
      <View style={[styles.disc, { borderRadius: size / 2, height: size, width: size }]}>
        {/* By its outline alone, a triangle looks shifted to the left. */}
        <Icon name="play" size={Math.round(size * 0.46)} color="#FFFFFF" style={{ marginLeft: size / 16 }} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  center: { alignItems: "center", justifyContent: "center", pointerEvents: "none" },
  disc: { alignItems: "center", backgroundColor: "rgba(10,14,26,0.55)", justifyContent: "center" },
});
