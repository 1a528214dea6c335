/*
 * Draws the round button that sends a message or saves an edit. A press calls `onSend`; a long
 * press or the context menu calls `onSchedule`, when there is one. Disabled, it loses its gradient
 * and shows a paler icon on the plain surface.
 */
import { LinearGradient } from "expo-linear-gradient";
import { StyleSheet, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { ContextMenuArea } from "../../platform/ContextMenuArea";
import { inkOn } from "../../ui/contrast";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { useTheme } from "../../ui/theme";

interface SendButtonProps {
  isEditing: boolean;
  disabled: boolean;
  onSend: () => void;
  /** Absent when it can only go now. */
  onSchedule?: () => void;
}

const SIZE = 44;
/**
 * Held this long, the press schedules the message. React Native's own default is 500 ms.
 */
const LONG_PRESS_MS = 350;

export function SendButton({ isEditing, disabled, onSend, onSchedule }: SendButtonProps) {
  const theme = useTheme();
  // It also serves as the key of the animated view below: a new glyph mounts a new view, which
  // plays the zoom. Without the key the icon would change with no animation.
  const glyph = isEditing ? "checkmark" : "arrow-up";
  // The area lies around the pressable, whose `disabled` doesn't cover it, so `onOpen` checks for
  // itself.
  return (
    <ContextMenuArea onOpen={() => !disabled && onSchedule?.()}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={isEditing ? t("Save edit") : t("Send")}
        accessibilityHint={onSchedule && t("Long press to send later")}
        accessibilityState={{ disabled }}
        delayLongPress={LONG_PRESS_MS}
        disabled={disabled}
        haptic="light"
        onLongPress={onSchedule}
        onPress={onSend}
        scaleTo={0.9}
        style={[styles.button, { backgroundColor: theme.surfaceRaised }]}
      >
        {!disabled && (
          <LinearGradient
            colors={[theme.gradientStart, theme.gradientEnd]}
            start={{ x: 0, y: 0 }}
            end={{ x: 1, y: 1 }}
            style={StyleSheet.absoluteFill}
          />
        )}
        <Animated.View key={glyph} entering={ZoomIn.springify().damping(14)}>
          <View>
            <Icon name={glyph} size={22} color={disabled ? theme.textTertiary : inkOn(theme.gradientStart)} />
          </View>
        </Animated.View>
      </PressableScale>
    </ContextMenuArea>
  );
}

/**
 * Half of 44 as the radius makes a circle, and the hidden overflow cuts the square gradient to it.
 */
const styles = StyleSheet.create({
  button: {
    alignItems: "center",
    borderRadius: SIZE / 2,
    height: SIZE,
    justifyContent: "center",
    overflow: "hidden",
    width: SIZE,
  },
});
