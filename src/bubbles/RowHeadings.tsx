/*
 * Draws the two headings that stand between messages: the pill with a day, and the line that marks
 * where unread messages begin. Both use the same pill shape and add their own colours. The day is
 * marked as a header, which lets screen readers move from one to the next.
 */
import { StyleSheet, Text, View } from "react-native";
import { t } from "../foundation/i18n";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";

export function DayPill({ label }: { label: string }) {
  const theme = useTheme();
  return (
    <Text
      accessibilityRole="header"
      style={[styles.pill, styles.day, { backgroundColor: theme.surface, color: theme.textSecondary }]}
    >
      {label}
    </Text>
  );
}

export function UnreadDivider() {
  const theme = useTheme();
  // One element used twice below, as React allows. Each copy has `flex: 1`, so the two share the
  // width left over and keep the words in the middle.
  const line = <View style={[styles.line, { backgroundColor: theme.accentSoft }]} />;
  return (
    <View style={styles.divider}>
      {line}
      {/* The soft accent lets through what is behind it, and that may be a picture. */}
      <View style={[styles.ground, { backgroundColor: theme.surface }]}>
        <Text style={[styles.pill, { backgroundColor: theme.accentSoft, color: theme.accent }]}>
          {t("Unread messages")}
        </Text>
      </View>
      {line}
    </View>
  );
}

/**
 * `overflow: "hidden"` keeps the background of a pill's text within its round corners.
 */
const styles = StyleSheet.create({
  pill: {
    borderRadius: Radius.pill,
    fontFamily: Fonts.medium,
    fontSize: 12,
    lineHeight: 16,
    overflow: "hidden",
    paddingHorizontal: 10,
    paddingVertical: 4,
  },
  day: { alignSelf: "center", marginVertical: Spacing.three },
  divider: { alignItems: "center", flexDirection: "row", gap: Spacing.two, marginVertical: Spacing.two },
  ground: { borderRadius: Radius.pill },
  line: { flex: 1, height: 1 },
});
