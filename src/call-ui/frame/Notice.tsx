/*
 * Shows a short warning as a pill and has the screen reader announce it. The caller gives the
 * position, as the pill is placed absolutely over the rest.
 */
import { useEffect } from "react";
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import Animated, { FadeInDown, FadeOut } from "react-native-reanimated";
import { screenReader } from "../../platform/screenReader";
import { Icon } from "../../ui/Icon";
import { Glass } from "../../ui/layout";
import { Durations, Fonts, Radius } from "../../ui/theme";
import { CALL_SCHEME, useCallTheme } from "../callScheme";

/** Says below the header what is wrong. */
export function Notice({ text, style }: { text: string; style: StyleProp<ViewStyle> }) {
  const theme = useCallTheme();
  // Runs when the notice appears and when its text changes. Rendering again with the same text
  // doesn't repeat the announcement.
  useEffect(() => screenReader.announce(text), [text]);
  return (
    <View style={[styles.place, style]}>
      <Animated.View
        entering={FadeInDown.duration(Durations.base)}
        exiting={FadeOut.duration(Durations.fast)}
      >
        <Glass scheme={CALL_SCHEME} style={styles.pill}>
          <Icon name="cellular-outline" size={14} color={theme.warning} />
          <Text style={styles.text}>{text}</Text>
        </Glass>
      </Animated.View>
    </View>
  );
}

/**
 * Touches pass through the notice to what lies beneath it. `place` may span the whole width, with
 * the pill centred in it.
 */
const styles = StyleSheet.create({
  place: { alignItems: "center", pointerEvents: "none", position: "absolute" },
  pill: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 6,
  },
  text: { color: "#FFFFFF", fontFamily: Fonts.medium, fontSize: 13 },
});
