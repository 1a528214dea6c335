/*
 * Draws one account as a row with two separate touch targets: the account itself, which switches
 * to it, and a bin, which removes it. The row keeps no state. Its parent carries out both changes
 * and tells through `busy` when neither may be started. The account in use has no bin and its own
 * target is disabled, so neither callback can be reached from it.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import type { PhoneAccount } from "./phoneAccounts";

interface AccountRowProps {
  account: PhoneAccount;
  /** Some account is being changed. */
  busy: boolean;
  onSwitch: () => void;
  onRemove: () => void;
}

export function AccountRow({ account: { me, active }, busy, onSwitch, onRemove }: AccountRowProps) {
  const theme = useTheme();
  // A slot may have nobody signed in. The screen leaves such slots out before it draws rows, and
  // this check also lets the code below read `me` without further tests.
  if (!me) return null;
  const name = me.displayName;
  return (
    <View style={styles.row}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={active ? t("{name}, in use", { name }) : t("Switch to {name}", { name })}
        disabled={active || busy}
        haptic="selection"
        onPress={onSwitch}
        style={styles.account}
      >
        {/* Only the account in use has a token to fetch its picture with. */}
        <Avatar id={me.id} name={name} size={44} avatarBlobId={active ? me.avatarBlobId : null} />
        <View style={styles.words}>
          <ThemedText type="bodyStrong" numberOfLines={1}>
            {name}
          </ThemedText>
          <ThemedText type="small" secondary numberOfLines={1}>
            @{me.username}
          </ThemedText>
        </View>
        {active && (
          <ThemedText
            type="caption"
            style={[styles.pill, { backgroundColor: theme.accentSoft, color: theme.accent }]}
          >
            {t("In use")}
          </ThemedText>
        )}
      </PressableScale>
      {!active && (
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={t("Remove {name} from this phone", { name })}
          disabled={busy}
          haptic="selection"
          hitSlop={10}
          onPress={onRemove}
          style={styles.remove}
        >
          <Icon name="trash-outline" size={20} color={theme.danger} />
        </PressableScale>
      )}
    </View>
  );
}

/**
 * `account` takes the width that the bin leaves, and `words` does the same inside it, so a long
 * name is cut at one line and does not push the pill or the bin off the row.
 */
const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row" },
  account: {
    alignItems: "center",
    flex: 1,
    flexDirection: "row",
    gap: Spacing.three,
    outlineOffset: -2,
    padding: Spacing.three,
  },
  words: { flex: 1, gap: Spacing.half },
  pill: {
    borderRadius: Radius.pill,
    overflow: "hidden",
    paddingHorizontal: 10,
    paddingVertical: Spacing.one,
  },
  remove: { padding: Spacing.three },
});
