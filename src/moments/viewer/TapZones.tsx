/*
 * Covers its parent with two invisible buttons, the left third for going back and the rest for
 * going on. Holding either one reports through onHold until the finger lifts.
 */
import { Pressable, StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { Spacing } from "../../ui/theme";
import { useDesktop } from "../../ui/useDesktop";

interface TapZonesProps {
  onPrevious: () => void;
  onNext: () => void;
  /** While one is held. */
  onHold: (isHeld: boolean) => void;
}

const HOLD_MS = 180;

export function TapZones({ onPrevious, onNext, onHold }: TapZonesProps) {
  // Arrows are drawn on wide screens only; the zones work the same without them.
  const isWide = useDesktop();
  const holding = {
    delayLongPress: HOLD_MS,
    // Once a press has become a long one, Pressable leaves out onPress, so letting go after a hold
    // doesn't change the moment.
    onLongPress: () => onHold(true),
    // Comes after a short tap too, so onHold(false) can arrive without a true before it.
    onPressOut: () => onHold(false),
  };
  return (
    <View style={[StyleSheet.absoluteFill, styles.zones]}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t("Previous")}
        {...holding}
        onPress={onPrevious}
        style={styles.previous}
      >
        {isWide && <Icon name="chevron-back" size={34} color={ARROW} />}
      </Pressable>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t("Next")}
        {...holding}
        onPress={onNext}
        style={styles.next}
      >
        {isWide && <Icon name="chevron-forward" size={34} color={ARROW} />}
      </Pressable>
    </View>
  );
}

const ARROW = "rgba(255,255,255,0.72)";

const styles = StyleSheet.create({
  zones: { flexDirection: "row", userSelect: "none" },
  previous: {
    alignItems: "flex-start",
    flex: 1,
    justifyContent: "center",
    outlineOffset: -4,
    paddingLeft: Spacing.four,
  },
  next: {
    alignItems: "flex-end",
    flex: 2,
    justifyContent: "center",
    outlineOffset: -4,
    paddingRight: Spacing.four,
  },
});
