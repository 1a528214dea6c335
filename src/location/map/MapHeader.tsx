/*
 * Draws the row above the map: a button back and a pill with the title and a line of counts. The
 * counts become words in countLine, and the same words are shown and read aloud. When `isSealed`
 * is set, a lock joins the visible line and the spoken one mentions the encryption.
 */
import { StyleSheet, View } from "react-native";
import { t, tn } from "../../foundation/i18n";
import { FittingText } from "../../platform/FittingText";
import { Icon } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { Glass } from "../../ui/layout";
import { ThemedText, TypeScale } from "../../ui/Text";
import { Radius, Shadow, Spacing, useTheme } from "../../ui/theme";

interface MapHeaderProps {
  title: string;
  /** Oneself included. */
  sharingCount: number;
  meetupCount: number;
  /** This phone has the key of everybody who shares. */
  isSealed: boolean;
  onBack: () => void;
}

export function MapHeader({ title, sharingCount, meetupCount, isSealed, onBack }: MapHeaderProps) {
  const theme = useTheme();
  // Worked out once, because the screen reader's label is built from the same text.
  const subtitle = countLine(sharingCount, meetupCount);
  return (
    <View style={styles.row}>
      <IconButton icon="arrow-back" variant="glass" accessibilityLabel={t("Back")} onPress={onBack} />
      <View style={[styles.pill, { ...Shadow.soft, shadowColor: theme.shadow }]}>
        <Glass style={[styles.glass, { borderColor: theme.border }]}>
          <ThemedText type="bodyStrong" accessibilityRole="header" numberOfLines={1}>
            {title}
          </ThemedText>
          <View
            accessible
            accessibilityLabel={isSealed ? t("{subtitle}, end-to-end encrypted", { subtitle }) : subtitle}
            style={styles.count}
          >
            {isSealed && <Icon name="lock-closed" size={11} color={theme.textSecondary} />}
            <FittingText minimumFontScale={1} style={[styles.subtitle, { color: theme.textSecondary }]}>
              {subtitle}
            </FittingText>
          </View>
        </Glass>
      </View>
    </View>
  );
}

/**
 * With 0 sharing and 0 meetups this says "Live location"; with 0 and 2, "2 meetups · nobody
 * sharing"; with 3 and 0, "3 sharing live"; with 3 and 1, "3 sharing live · 1 meetup".
 */
function countLine(sharingCount: number, meetupCount: number): string {
  // Handled first, so that the line never reads "0 sharing live".
  if (sharingCount === 0) {
    return meetupCount === 0
      ? t("Live location")
      : tn(meetupCount, "1 meetup · nobody sharing", "{count} meetups · nobody sharing");
  }
  const sharing = tn(sharingCount, "1 sharing live", "{count} sharing live");
  if (meetupCount === 0) return sharing;
  // Each part gets its own singular or plural before they are joined, since `tn` goes by one
  // count.
  return t("{sharing} · {meetups}", { sharing, meetups: tn(meetupCount, "1 meetup", "{count} meetups") });
}

/** For the credits of the map. */
const FREE_RIGHT = 52;

/**
 * `box-none` lets touches beside the button and the pill through to the map. The pill may shrink,
 * so a long title is cut off and doesn't run into the space kept free on the right.
 */
const styles = StyleSheet.create({
  row: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.two,
    paddingLeft: Spacing.three,
    paddingRight: FREE_RIGHT,
    pointerEvents: "box-none",
  },
  pill: { borderRadius: Radius.lg, flexShrink: 1 },
  glass: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    paddingHorizontal: Spacing.three,
    paddingVertical: 6,
  },
  count: { alignItems: "center", flexDirection: "row", gap: 4 },
  subtitle: { ...TypeScale.caption, flexShrink: 1 },
});
