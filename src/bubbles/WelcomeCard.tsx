/*
 * Lays out a greeting: a title with the group's name, the given text with its links, and a footer
 * about who sees it. The card does not check who is looking, so whoever renders it has to decide
 * that. Colours come from the theme at render time, while sizes are fixed in the style sheet.
 */
import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { Icon } from "../ui/Icon";
import { ThemedText, TypeScale } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { LinkedText } from "./LinkedText";

/** Greets who has just come into a group, on their own phone only. */
export function WelcomeCard({ text, group }: { text: string; group: string }) {
  const theme = useTheme();
  // The entrance plays for 260 ms when the card is mounted, not when its text changes. The hand is
  // hidden from screen readers, which then begin with the title.
  return (
    <Animated.View
      entering={FadeInDown.duration(260)}
      style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.border }]}
    >
      <View style={styles.head}>
        <ThemedText aria-hidden style={styles.hand}>
          👋
        </ThemedText>
        <ThemedText numberOfLines={2} style={styles.title}>
          {t("Welcome to {group}", { group })}
        </ThemedText>
      </View>
      <LinkedText
        text={text}
        isInList
        style={[TypeScale.body, { color: theme.text }]}
        linkColor={theme.accent}
        codeBackground={theme.accentSoft}
        spoilerColor={theme.textTertiary}
      />
      <View style={styles.foot}>
        <Icon name="eye-off-outline" size={12} color={theme.textTertiary} />
        <ThemedText type="caption" tertiary>
          {t("Only you see this, because you just joined")}
        </ThemedText>
      </View>
    </Animated.View>
  );
}

/**
 * The card takes 86% of its parent up to 440: a parent of 400 gives 344, and from about 512 the
 * limit holds. The title's flex lets a long group name wrap beside the hand.
 */
const styles = StyleSheet.create({
  card: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    gap: Spacing.two,
    marginVertical: Spacing.two,
    maxWidth: 440,
    padding: Spacing.three,
    width: "86%",
  },
  head: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  hand: { fontSize: 24, lineHeight: 30 },
  title: { flex: 1, fontFamily: Fonts.bold },
  foot: { alignItems: "center", flexDirection: "row", gap: 6 },
});
