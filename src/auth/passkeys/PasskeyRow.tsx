/*
 * Draws one passkey with its name, its dates and a trash button. It holds no state and removes
 * nothing itself: a press only calls onRemove, and the question and the request are left to
 * whoever passed that in.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { PasskeyView } from "../../model/account";
import { formatDayLabel } from "../../ui/dates";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";

export function PasskeyRow({ passkey, onRemove }: { passkey: PasskeyView; onRemove: () => void }) {
  const theme = useTheme();
  const { name, createdAt, lastUsedAt } = passkey;
  const added = t("Added {date}", { date: dayOf(createdAt) });
  // A passkey without a last use gets words of its own, as there is no time to parse; the line
  // then ends in "not used yet".
  const used = lastUsedAt ? t("last used {date}", { date: dayOf(lastUsedAt) }) : t("not used yet");
  return (
    <View style={styles.row}>
      <View style={[styles.tile, { backgroundColor: theme.accentSoft }]}>
        <Icon name="finger-print" size={20} color={theme.accent} />
      </View>
      <View style={styles.words}>
        <ThemedText type="bodyStrong">{name}</ThemedText>
        <ThemedText type="small" secondary>
          {`${added} · ${used}`}
        </ThemedText>
      </View>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("Remove the passkey on {name}", { name })}
        haptic="selection"
        hitSlop={10}
        onPress={onRemove}
      >
        <Icon name="trash-outline" size={20} color={theme.danger} />
      </PressableScale>
    </View>
  );
}

/**
 * Times arrive as text, and the label is made from milliseconds. Text that cannot be parsed turns
 * into NaN here and does not throw.
 */
function dayOf(time: string) {
  return formatDayLabel(Date.parse(time));
}

/**
 * The words take up the width left beside the fixed 36-point tile and the trash icon, which keeps
 * the buttons of all rows in one column.
 */
const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: Spacing.three, padding: Spacing.three },
  tile: { alignItems: "center", borderRadius: Radius.sm, height: 36, justifyContent: "center", width: 36 },
  words: { flex: 1, gap: Spacing.half },
});
