/*
 * Turns the album's pages in a browser, by keys and, where the device can hover, by buttons laid
 * over both edges. The pager decides what is possible: it passes null for a side without a page,
 * and for both sides while a picture is zoomed, and the button there disappears.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { PageTurnerProps } from "../../platform/contracts";
import { IconButton } from "../../ui/IconButton";
import { Spacing } from "../../ui/theme";
import { usePageKeys } from "../../ui/usePageKeys";
import { WHITE } from "../ViewerHeader";

/** A mouse can't swipe, and most have no wheel for the sides. */
const HAS_MOUSE = window.matchMedia("(hover: hover)").matches;

/** The arrow keys, and a button at either side. */
export function PageTurner({ onPrevious, onNext }: PageTurnerProps) {
  // Stands before the check for a mouse, since a device without one may still have a keyboard.
  usePageKeys({ onPrevious, onNext });
  if (!HAS_MOUSE) return null;
  return (
    <>
      {onPrevious && (
        <View style={[styles.side, styles.left]}>
          <TurnButton icon="chevron-back" label={t("Previous")} onPress={onPrevious} />
        </View>
      )}
      {onNext && (
        <View style={[styles.side, styles.right]}>
          <TurnButton icon="chevron-forward" label={t("Next")} onPress={onNext} />
        </View>
      )}
    </>
  );
}

interface TurnButtonProps {
  icon: "chevron-back" | "chevron-forward";
  label: string;
  onPress: () => void;
}

function TurnButton({ icon, label, onPress }: TurnButtonProps) {
  return (
    <IconButton
      icon={icon}
      variant="plain"
      color={WHITE}
      accessibilityLabel={label}
      onPress={onPress}
      style={styles.button}
    />
  );
}

/**
 * Each side runs from top to bottom to centre its button. With box-none only the button takes
 * touches, and the rest reach the picture below.
 */
const styles = StyleSheet.create({
  side: {
    bottom: 0,
    justifyContent: "center",
    pointerEvents: "box-none",
    position: "absolute",
    top: 0,
  },
  left: { left: Spacing.three },
  right: { right: Spacing.three },
  button: { backgroundColor: "rgba(10,14,26,0.55)" },
});
