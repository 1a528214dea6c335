/*
 * Lays out a prompt as a card with an icon and title, a text and a row of buttons, fading in and
 * out as it is mounted and unmounted. It decides nothing itself: the caller supplies the buttons
 * and removes the card.
 */
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInUp, FadeOutUp } from "react-native-reanimated";
import type { Color } from "../colors";
import { Icon, type IconName } from "../Icon";
import { ThemedText } from "../Text";
import { Spacing } from "../theme";
import { Card } from "./Card";

interface NudgeCardProps {
  icon: IconName;
  /**
   * Colours the icon only.
   */
  tint: Color;
  /** Of the card; its own without one. */
  border?: Color;
  title: string;
  text: string;
  /** The buttons: one puts it off, one does something about it. */
  children: ReactNode;
}

/** Asks for something above the chats. */
export function NudgeCard({ icon, tint, border, title, text, children }: NudgeCardProps) {
  // Without `border` the style is undefined, so the card keeps its hairline in the theme's colour.
  return (
    <Animated.View entering={FadeInUp.duration(220)} exiting={FadeOutUp.duration(180)} style={styles.place}>
      <Card style={border && { borderColor: border, borderWidth: 1 }}>
        <View style={styles.head}>
          <Icon name={icon} size={20} color={tint} />
          <ThemedText type="bodyStrong" accessibilityRole="header" style={styles.title}>
            {title}
          </ThemedText>
        </View>
        <ThemedText type="small" secondary>
          {text}
        </ThemedText>
        <View style={styles.buttons}>{children}</View>
      </Card>
    </Animated.View>
  );
}

/**
 * The title takes the width left beside the icon, so a long one wraps there; buttons that do not
 * fit move to another line.
 */
const styles = StyleSheet.create({
  place: { marginHorizontal: Spacing.three, marginVertical: Spacing.two },
  head: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  title: { flex: 1 },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two, justifyContent: "flex-end" },
});
