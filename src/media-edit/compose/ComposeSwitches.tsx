/*
 * Draws the composer's two switches, HD for photos and view once for a draft. Neither remembers
 * its position: on comes from the caller, and a press only reports back through onPress. Both tell
 * screen readers that they are switches and whether they are on.
 */
import { StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { HD_IMAGE_EDGE, STANDARD_IMAGE_EDGE } from "../../media-pipeline/prepareImage";
import { OnceMark } from "../../ui/OnceMark";
import { PressableScale } from "../../ui/PressableScale";
import { Fonts, Radius, useTheme } from "../../ui/theme";
import { OnBlack } from "../EditorFrame";

interface SwitchProps {
  on: boolean;
  disabled?: boolean;
  onPress: () => void;
}

export function HdSwitch({ on, onPress }: SwitchProps) {
  // The dark theme is asked for by name, because the composer is black even when the phone's
  // scheme is light.
  const theme = useTheme("dark");
  return (
    <PressableScale
      accessibilityRole="switch"
      accessibilityLabel={t("HD photos")}
      accessibilityHint={t("Sends photos up to {HD_IMAGE_EDGE} pixels instead of {STANDARD_IMAGE_EDGE}", {
        HD_IMAGE_EDGE,
        STANDARD_IMAGE_EDGE,
      })}
      aria-checked={on}
      haptic="selection"
      hitSlop={{ top: 6, bottom: 6 }}
      onPress={onPress}
      scaleTo={0.92}
      style={[styles.hd, on && { backgroundColor: theme.accent, borderColor: theme.accent }]}
    >
      <View aria-hidden>
        <Text allowFontScaling={false} style={[styles.hdText, on && { color: theme.onAccent }]}>
          {t("HD")}
        </Text>
      </View>
    </PressableScale>
  );
}

/**
 * Off is a dashed mark in white, on is a solid one filled with the accent color, so the two differ
 * in shape as well as in color.
 */
export function OnceSwitch({ on, disabled = false, onPress }: SwitchProps) {
  const theme = useTheme("dark");
  return (
    <PressableScale
      accessibilityRole="switch"
      accessibilityLabel={t("View once")}
      accessibilityHint={t("They can open it one time. It goes on its own, without a caption")}
      accessibilityState={{ disabled }}
      aria-checked={on}
      disabled={disabled}
      haptic="selection"
      onPress={onPress}
      scaleTo={0.92}
      style={[styles.once, disabled && styles.disabled]}
    >
      <OnceMark
        size={30}
        color={on ? theme.onAccent : OnBlack.ink}
        fill={on ? theme.accent : undefined}
        dashed={!on}
      />
    </PressableScale>
  );
}

/**
 * The HD pill is 32 high, and its hitSlop of 6 above and below makes that 44 to the touch, the
 * same as its least width. Its text doesn't grow with the phone's font size, since the height is
 * fixed.
 */
const styles = StyleSheet.create({
  hd: {
    alignItems: "center",
    borderColor: OnBlack.ink,
    borderRadius: Radius.pill,
    borderWidth: 1,
    height: 32,
    justifyContent: "center",
    minWidth: 44,
    paddingHorizontal: 10,
  },
  hdText: { color: OnBlack.ink, fontFamily: Fonts.bold, fontSize: 13, letterSpacing: 0.6 },
  once: { alignItems: "center", height: 48, justifyContent: "center", width: 44 },
  disabled: { opacity: 0.5 },
});
