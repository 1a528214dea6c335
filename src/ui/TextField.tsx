import { type ComponentRef, type ReactNode, type Ref, useEffect, useState } from "react";
import { StyleSheet, Text, TextInput, type TextInputProps, View } from "react-native";
import Animated, {
  interpolateColor,
  useAnimatedStyle,
  useSharedValue,
  withSequence,
  withSpring,
  withTiming,
} from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { Icon, type IconName } from "./Icon";
import { PressableScale } from "./PressableScale";
import { Fonts, Radius, Spacing, Springs, Timings, useTheme } from "./theme";

export interface TextFieldProps extends TextInputProps {
  label?: string;
  error?: string | null;
  icon?: IconName;
  /** At the end of the line. */
  trailing?: ReactNode;
  /** Reaches the text input inside. */
  ref?: Ref<ComponentRef<typeof TextInput>>;
}

const SHAKE = [-6, 6, -4, 4, 0];
const SHAKE_STEP_MS = 50;

export function TextField({
  label,
  error,
  icon,
  trailing,
  secureTextEntry = false,
  style,
  onFocus,
  onBlur,
  ...input
}: TextFieldProps) {
  const theme = useTheme();
  const [isRevealed, setRevealed] = useState(false);
  const focus = useSharedValue(0);
  const shake = useShake(error);

  const frameStyle = useAnimatedStyle(() => ({
    borderColor: error ? theme.danger : interpolateColor(focus.value, [0, 1], [theme.border, theme.accent]),
    transform: [{ translateX: shake.value }],
  }));
  const labelStyle = useAnimatedStyle(() => ({
    color: error ? theme.danger : interpolateColor(focus.value, [0, 1], [theme.textSecondary, theme.accent]),
  }));

  return (
    <View style={styles.field}>
      {/* The input carries the same words for screen readers, in their own letters. */}
      {label ? (
        <Animated.Text aria-hidden style={[styles.label, labelStyle]}>
          {label}
        </Animated.Text>
      ) : null}
      <Animated.View style={[styles.frame, { backgroundColor: theme.surface }, frameStyle]}>
        {icon && <Icon name={icon} size={20} color={theme.textTertiary} style={styles.icon} />}
        <TextInput
          accessibilityLabel={label}
          accessibilityHint={error || undefined}
          placeholderTextColor={theme.textTertiary}
          {...input}
          secureTextEntry={secureTextEntry && !isRevealed}
          onFocus={(event) => {
            focus.value = withSpring(1, Springs.gentle);
            onFocus?.(event);
          }}
          onBlur={(event) => {
            focus.value = withTiming(0, Timings.base);
            onBlur?.(event);
          }}
          style={[styles.input, { color: theme.text }, style]}
        />
        {trailing}
        {secureTextEntry && (
          <PressableScale
            accessibilityRole="button"
            accessibilityLabel={isRevealed ? t("Hide password") : t("Show password")}
            hitSlop={12}
            onPress={() => setRevealed(!isRevealed)}
            style={styles.reveal}
          >
            <Icon
              name={isRevealed ? "eye-off-outline" : "eye-outline"}
              size={20}
              color={theme.textTertiary}
            />
          </PressableScale>
        )}
      </Animated.View>
      {error ? (
        <Text
          accessibilityRole="alert"
          accessibilityLiveRegion="polite"
          style={[styles.error, { color: theme.danger }]}
        >
          {error}
        </Text>
      ) : null}
    </View>
  );
}

/** Starts anew with each new error text, and rests when the error goes. */
function useShake(error?: string | null) {
  const offset = useSharedValue(0);
  useEffect(() => {
    if (!error) return;
    offset.value = withSequence(...SHAKE.map((x) => withTiming(x, { duration: SHAKE_STEP_MS })));
  }, [error, offset]);
  return offset;
}

const styles = StyleSheet.create({
  field: { gap: Spacing.one + 2 },
  label: {
    fontFamily: Fonts.medium,
    fontSize: 12,
    letterSpacing: 0.6,
    marginLeft: Spacing.one,
    textTransform: "uppercase",
  },
  frame: {
    alignItems: "center",
    borderRadius: Radius.md,
    borderWidth: 1.5,
    flexDirection: "row",
    minHeight: 50,
    paddingHorizontal: Spacing.three - 2,
  },
  icon: { marginRight: Spacing.two },
  // A browser's input is 20 letters wide unless it is told that it may shrink.
  input: { flex: 1, fontFamily: Fonts.regular, fontSize: 16, minWidth: 0, paddingVertical: 12 },
  reveal: { paddingLeft: Spacing.two },
  error: { fontFamily: Fonts.regular, fontSize: 13, marginLeft: Spacing.one },
});
