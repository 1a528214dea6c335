/*
 * Draws one result of the phone check: icon, title, detail and, where the item carries a fix, a
 * button that opens the settings for it. It also exports where the text starts, so that dividers
 * between rows can line up with the words.
 */
import { StyleSheet, View } from "react-native";
import { notificationSettings } from "../../platform/notificationSettings";
import { Button } from "../../ui/Button";
import { Icon } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import type { CheckItem } from "./androidChecks";

/**
 * Sizes the icon and goes into CHECK_TEXT_START, so both move together.
 */
const ICON = 24;
/** Where the words begin, from the edge of the card. */
export const CHECK_TEXT_START = Spacing.three + ICON + Spacing.three;

/**
 * The literal types are needed for theme[tint] below to type-check.
 */
const LOOKS = {
  well: { icon: "checkmark-circle", tint: "success" },
  needed: { icon: "alert-circle", tint: "danger" },
  advice: { icon: "information-circle", tint: "warning" },
} as const;

export function CheckRow({ ok, weight, title, detail, fix }: CheckItem) {
  const theme = useTheme();
  // The weight matters only for a failed check: a passed one looks "well" even if it was "needed".
  const { icon, tint } = LOOKS[ok ? "well" : weight];
  return (
    <View style={styles.row}>
      <Icon name={icon} size={ICON} color={theme[tint]} />
      <View style={styles.words}>
        <ThemedText type="bodyStrong">{title}</ThemedText>
        <ThemedText type="small" secondary>
          {detail}
        </ThemedText>
        {fix && (
          <Button
            title={fix.label}
            variant="secondary"
            style={[styles.fix, { backgroundColor: theme.surfaceRaised }]}
            onPress={() => void notificationSettings.openFix(fix)}
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: "row", gap: Spacing.three, padding: Spacing.three },
  words: { flex: 1, gap: Spacing.one },
  fix: { alignSelf: "flex-start", marginTop: Spacing.two },
});
