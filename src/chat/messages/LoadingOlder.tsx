import { StyleSheet } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { Spinner } from "../../ui/Spinner";
import { Radius, Shadow, Spacing, useTheme } from "../../ui/theme";

/** What comes at once needs no word. */
const SAID_AFTER_MS = 400;

/** Over the rows that are there, while the service is asked for older ones. */
export function LoadingOlder() {
  const theme = useTheme();
  return (
    <Animated.View
      entering={FadeIn.delay(SAID_AFTER_MS)}
      exiting={FadeOut}
      style={[styles.mark, { backgroundColor: theme.background }, Shadow.soft, { shadowColor: theme.shadow }]}
    >
      <Spinner size="small" />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  mark: {
    alignSelf: "center",
    borderRadius: Radius.pill,
    padding: Spacing.two,
    pointerEvents: "none",
    position: "absolute",
    top: Spacing.two,
  },
});
