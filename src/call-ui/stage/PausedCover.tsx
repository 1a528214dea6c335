/*
 * Covers the whole of its parent with the theme's surface colour and centres the children on it,
 * with a small pill below them that says the video is paused. It keeps no state: whoever renders
 * it decides when it is there, and mounting or unmounting it runs the fades. Touches pass through
 * it to what lies below, so a tap on a paused picture still does what a tap on the picture does.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { Durations, Fonts, Radius, Spacing } from "../../ui/theme";
import { useCallTheme } from "../callScheme";

interface PausedCoverProps {
  /** The person's face. */
  children: ReactNode;
  compact?: boolean;
}

/** Over a picture that stands still, since the network can't carry it now. */
export function PausedCover({ children, compact = false }: PausedCoverProps) {
  const theme = useCallTheme();
  // One number sets both the icon and the text, so that they match in the pill: 10 in a compact
  // cover, 12 otherwise.
  const size = compact ? 10 : 12;
  return (
    <Animated.View
      entering={FadeIn.duration(Durations.fast)}
      exiting={FadeOut.duration(Durations.fast)}
      style={[StyleSheet.absoluteFill, styles.cover, { backgroundColor: theme.surface }]}
    >
      {children}
      <View style={styles.pill}>
        <Icon name="pause" size={size} color="#FFFFFF" />
        <Text numberOfLines={1} style={[styles.text, { fontSize: size }]}>
          {t("Video paused")}
        </Text>
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  cover: { alignItems: "center", gap: Spacing.two, justifyContent: "center", pointerEvents: "none" },
  pill: {
    alignItems: "center",
    backgroundColor: "rgba(255,255,255,0.12)",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.one,
    paddingHorizontal: Spacing.two,
    paddingVertical: 3,
  },
  text: { color: "#FFFFFF", fontFamily: Fonts.medium },
});
