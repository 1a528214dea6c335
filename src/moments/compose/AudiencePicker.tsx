/*
 * Offers two audiences as radio chips, with a link to the list of close friends beside them. It
 * keeps no choice of its own: the value comes from the parent, a press goes back through onChange,
 * and the chips change when the parent passes the new value.
 */
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { MomentAudience } from "../../model/moments";
import { Icon, type IconName } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import { CLOSE_FRIENDS_GREEN } from "../backgrounds";

interface AudiencePickerProps {
  value: MomentAudience;
  /**
   * Called for a press on the chosen chip too, so it must bear the same value twice.
   */
  onChange: (audience: MomentAudience) => void;
  /** It is on its way to those who were chosen, and no choice would change that. */
  disabled: boolean;
}

export function AudiencePicker({ value, onChange, disabled }: AudiencePickerProps) {
  return (
    <View accessibilityRole="radiogroup" style={styles.row}>
      <Chip
        icon="earth"
        label={t("Everyone")}
        fill={WHITE}
        ink={INK}
        isChosen={value === "everyone"}
        disabled={disabled}
        onPress={() => onChange("everyone")}
      />
      <Chip
        icon="star"
        label={t("Close friends")}
        fill={CLOSE_FRIENDS_GREEN}
        ink={WHITE}
        isChosen={value === "close"}
        disabled={disabled}
        onPress={() => onChange("close")}
      />
      <PressableScale
        accessibilityRole="link"
        disabled={disabled}
        hitSlop={{ bottom: 12, left: 8, right: 8, top: 12 }}
        onPress={() => router.navigate("/moments/close-friends")}
        style={styles.link}
      >
        <ThemedText style={styles.linkLabel}>{t("Edit list")}</ThemedText>
      </PressableScale>
    </View>
  );
}

interface ChipProps {
  icon: IconName;
  label: string;
  /** While it is chosen. */
  fill: string;
  /**
   * Colour of icon and label on that fill. Without the choice both are white.
   */
  ink: string;
  isChosen: boolean;
  disabled: boolean;
  onPress: () => void;
}

/**
 * A chip that is not chosen is white on faint glass. Chosen, "Everyone" turns to dark letters on
 * white, as white ones would vanish there, while "Close friends" keeps white letters on green.
 */
function Chip({ icon, label, fill, ink, isChosen, disabled, onPress }: ChipProps) {
  const color = isChosen ? ink : WHITE;
  return (
    <PressableScale
      accessibilityRole="radio"
      accessibilityState={{ checked: isChosen, selected: isChosen, disabled }}
      aria-checked={isChosen}
      disabled={disabled}
      haptic="selection"
      hitSlop={{ top: 4, bottom: 4 }}
      onPress={onPress}
      style={[styles.chip, { backgroundColor: isChosen ? fill : "rgba(255,255,255,0.14)" }]}
    >
      <Icon name={icon} size={15} color={color} />
      <ThemedText style={[styles.label, { color }]}>{label}</ThemedText>
    </PressableScale>
  );
}

/**
 * The components read these two only when they render, after the whole module has run, so they may
 * stand below them. The styles read WHITE at once and have to come after it.
 */
const WHITE = "#FFFFFF";
const INK = "#161C38";

/**
 * A chip is at least 36 high, and its hitSlop of 4 above and below makes that 44 for a finger. It
 * is a minimum, so larger letters can stretch it. The row wraps where the three do not fit side by
 * side.
 */
const styles = StyleSheet.create({
  row: {
    alignItems: "center",
    columnGap: Spacing.two,
    flexDirection: "row",
    flexWrap: "wrap",
    justifyContent: "center",
    rowGap: Spacing.two,
  },
  chip: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 6,
    minHeight: 36,
    paddingHorizontal: 14,
  },
  label: { fontFamily: Fonts.semibold, fontSize: 14, lineHeight: 20 },
  link: { paddingHorizontal: Spacing.one },
  linkLabel: { color: WHITE, fontFamily: Fonts.medium, fontSize: 14, textDecorationLine: "underline" },
});
