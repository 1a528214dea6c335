/*
 * Draws the attach menu as a grid of coloured tiles in a bottom sheet. It keeps no state and
 * decides nothing: the entries arrive already filtered, and a tap passes the entry back through
 * `onChoose`. The order of the list is the order on the screen and also sets how late each tile
 * comes in.
 */
import { StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { BottomSheet } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing } from "../../ui/theme";
import type { AttachEntry } from "./entries";

interface AttachMenuProps {
  visible: boolean;
  entries: readonly AttachEntry[];
  onClose: () => void;
  /** The owner closes the menu. */
  onChoose: (entry: AttachEntry) => void;
}

/** Each comes a little after the one before. */
const entranceOf = (place: number) => FadeInDown.duration(220).delay(22 * place);

export function AttachMenu({ visible, entries, onClose, onChoose }: AttachMenuProps) {
  // With large letters the labels need more room, so there are two columns instead of four.
  // Exactly 1.3 still gives four: eight entries fill two rows then, and four rows above that.
  const hasLargeLetters = useWindowDimensions().fontScale > 1.3;
  return (
    <BottomSheet visible={visible} onClose={onClose} title={t("Share")}>
      <View style={styles.grid}>
        {entries.map((entry, place) => (
          <Animated.View
            key={entry.key}
            entering={entranceOf(place)}
            style={{ width: hasLargeLetters ? "50%" : "25%" }}
          >
            <Choice entry={entry} onPress={() => onChoose(entry)} />
          </Animated.View>
        ))}
      </View>
    </BottomSheet>
  );
}

/**
 * The tile's background is the entry's colour with two hex digits added for opacity: "#112233"
 * becomes "#11223324", where 24 is 36 of 255, about 14%. This works only while entries give their
 * colour as six-digit hex.
 */
function Choice({ entry: { label, icon, color }, onPress }: { entry: AttachEntry; onPress: () => void }) {
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={t(label)}
      onPress={onPress}
      scaleTo={0.94}
      style={styles.choice}
    >
      <View style={[styles.tile, { backgroundColor: `${color}24` }]}>
        <Icon name={icon} size={26} color={color} />
      </View>
      <ThemedText type="caption" style={styles.label}>
        {t(label)}
      </ThemedText>
    </PressableScale>
  );
}

/**
 * Used for height and width alike, which keeps the tile square.
 */
const TILE = 58;

/**
 * Four columns of 25% fill the row completely, so a column gap would push the fourth tile to the
 * next line. The space between neighbours comes from the padding of `choice` instead.
 */
const styles = StyleSheet.create({
  grid: {
    flexDirection: "row",
    flexWrap: "wrap",
    paddingHorizontal: Spacing.three,
    paddingTop: Spacing.two,
    rowGap: Spacing.three,
  },
  choice: { alignItems: "center", gap: Spacing.two, paddingHorizontal: Spacing.half },
  tile: {
    alignItems: "center",
    borderRadius: Radius.lg,
    height: TILE,
    justifyContent: "center",
    width: TILE,
  },
  label: { textAlign: "center" },
});
