/*
 * Holds what the full-screen editors share: the colors for a black ground, a dialog frame with a
 * bar above its content, and a text button in the same ink. The frame keeps no state of its own.
 * Its caller tells it whether work would be lost, and the frame turns that into a question before
 * it passes a back press on; closing is up to the caller.
 */
import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { t } from "../foundation/i18n";
import { FittingText } from "../platform/FittingText";
import type { Color } from "../ui/colors";
import { useBottomSpace } from "../ui/layout";
import { PressableScale } from "../ui/PressableScale";
import { Fonts, Spacing } from "../ui/theme";
import { useBack } from "../ui/useBack";
import { askToLeave } from "../ui/useUnfinished";

/** All of media editing is black, whatever the phone's scheme: so nothing beside the picture shines. */
export const OnBlack = { ink: "#FFFFFF", button: "rgba(255,255,255,0.16)" } as const;

interface EditorFrameProps {
  label: string;
  /** The phone's back button, or Escape. */
  onBack: () => void;
  /** Back would cost something that was done here. */
  isWorkedOn: boolean;
  /** What stands above the picture. */
  bar: ReactNode;
  children: ReactNode;
}

/** Covers the composer with one of its editors. */
export function EditorFrame({ label, onBack, isWorkedOn, bar, children }: EditorFrameProps) {
  const { top } = useSafeAreaInsets();
  const bottom = useBottomSpace();
  // With nothing worked on, onBack runs at once and no question appears. Otherwise it waits for
  // the answer and runs only on a yes, so a refusal leaves the editor as it was.
  useBack(async () => {
    if (!isWorkedOn || (await askToLeave(t("Leave without saving?")))) onBack();
  });
  return (
    <View
      role="dialog"
      aria-modal
      aria-label={label}
      style={[styles.frame, { paddingTop: top + Spacing.two, paddingBottom: bottom }]}
    >
      <View style={styles.bar}>{bar}</View>
      {children}
    </View>
  );
}

interface TextButtonProps {
  label: string;
  onPress: () => void;
  color?: Color;
  disabled?: boolean;
}

/**
 * A long label gives way in two steps: the button may shrink within the bar, and its text may
 * scale down to 0.6 of 16, which is 9.6. The hitSlop takes touches up to 10 beyond each edge.
 */
export function TextButton({ label, onPress, color = OnBlack.ink, disabled = false }: TextButtonProps) {
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityState={{ disabled }}
      disabled={disabled}
      haptic="selection"
      hitSlop={10}
      onPress={onPress}
      style={[styles.barButton, disabled && styles.disabled]}
    >
      <FittingText minimumFontScale={0.6} style={[styles.barLabel, { color }]}>
        {label}
      </FittingText>
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  frame: { ...StyleSheet.absoluteFill, backgroundColor: "#000000" },
  bar: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.four,
    justifyContent: "space-between",
    minHeight: 44,
    paddingHorizontal: Spacing.three,
  },
  barButton: { flexShrink: 1 },
  barLabel: { fontFamily: Fonts.semibold, fontSize: 16, lineHeight: 24 },
  disabled: { opacity: 0.4 },
});
