/*
 * Draws a hand on a round disc, placed absolutely in the top right corner of the view around it,
 * which springs in on mounting and shrinks away on unmounting. It keeps no state and asks no
 * store: whoever renders it decides whether a hand is up, and mounts or unmounts it accordingly.
 */
import { StyleSheet, Text } from "react-native";
import Animated, { ZoomIn, ZoomOut } from "react-native-reanimated";
import { t } from "../../foundation/i18n";

/** In the corner of somebody whose hand is up. */
export function HandBadge({ small = false }: { small?: boolean }) {
  // Half of it becomes the corner radius, so 32 gives 16 and the disc stays a circle.
  const size = small ? 22 : 32;
  const inset = small ? 3 : 8;
  return (
    <Animated.View
      entering={ZoomIn.springify().damping(12)}
      exiting={ZoomOut.duration(140)}
      accessible
      role="img"
      aria-label={t("Hand raised")}
      style={[styles.disc, { borderRadius: size / 2, height: size, right: inset, top: inset, width: size }]}
    >
      <Text allowFontScaling={false} style={[styles.hand, { fontSize: small ? 12 : 18 }]}>
        ✋
      </Text>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  // Most phones draw it as yellow as the disc.
  hand: {
    textShadowColor: "rgba(15,20,38,0.7)",
    textShadowOffset: { width: 0, height: 0 },
    textShadowRadius: 2,
  },
  disc: { alignItems: "center", backgroundColor: "#FFC857", justifyContent: "center", position: "absolute" },
});
