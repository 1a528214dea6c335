/*
 * Shows two rows for the other person: one that blocks or unblocks, depending on how things stand,
 * and one that reports. Blocking is handed to the people module, while reporting only sets the
 * page's open sheet. The row they are made of is exported for use elsewhere and gets its look from
 * a single danger flag.
 */
import { StyleSheet, View } from "react-native";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { confirmBlock, unblock } from "../people/blocking";
import { RowCard } from "../ui/controls/Section";
import { Icon, type IconName } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { useInfoPage } from "./infoPage";

/** What one can do about the other person of a direct chat. */
export function ContactCard({ user }: { user: User }) {
  const { show } = useInfoPage();
  const { displayName, blocked } = user;
  // Only unblocking is drawn without the danger colours. A change of blocked swaps the row when
  // the user comes in anew.
  return (
    <RowCard>
      {blocked ? (
        <ActionRow
          icon="hand-left-outline"
          label={t("Unblock {displayName}", { displayName })}
          onPress={() => void unblock(user)}
        />
      ) : (
        <ActionRow
          icon="hand-left-outline"
          label={t("Block {displayName}", { displayName })}
          danger
          onPress={() => void confirmBlock(user)}
        />
      )}
      <ActionRow
        icon="flag-outline"
        label={t("Report {displayName}", { displayName })}
        danger
        onPress={() => show({ name: "report", user })}
      />
    </RowCard>
  );
}

interface ActionRowProps {
  icon: IconName;
  label: string;
  /**
   * False when left out; it colours the tile, the icon and the label together.
   */
  danger?: boolean;
  onPress: () => void;
}

export function ActionRow({ icon, label, danger = false, onPress }: ActionRowProps) {
  const theme = useTheme();
  // The danger tint is the full colour at 12 percent. It belongs to a layer of its own behind the
  // icon, because opacity on the tile would fade the icon too.
  const tint = danger
    ? { backgroundColor: theme.danger, opacity: 0.12 }
    : { backgroundColor: theme.accentSoft };
  return (
    <PressableScale
      accessibilityRole="button"
      onPress={onPress}
      scaleTo={0.99}
      dimTo={0.9}
      style={styles.row}
    >
      <View style={styles.tile}>
        <View style={[StyleSheet.absoluteFill, tint]} />
        <Icon name={icon} size={18} color={danger ? theme.danger : theme.accent} />
      </View>
      <ThemedText style={[styles.label, danger && { color: theme.danger }]}>{label}</ThemedText>
    </PressableScale>
  );
}

/**
 * The negative offset draws the focus outline inside the row, where a card that clips its edges
 * can't cut it off. The tile hides its overflow so that the tint layer, which has no radius,
 * follows the rounded corners.
 */
const styles = StyleSheet.create({
  row: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.three,
    outlineOffset: -2,
    padding: Spacing.three,
  },
  tile: {
    alignItems: "center",
    borderRadius: Radius.sm,
    height: 32,
    justifyContent: "center",
    overflow: "hidden",
    width: 32,
  },
  label: { flex: 1 },
});
