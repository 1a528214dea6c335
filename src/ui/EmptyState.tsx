/*
 * Fills the place of missing content with a centred column: a picture or an icon, a heading, then
 * a text and an action if they are given. An illustration wins over the icon, so the default icon
 * shows only when no picture is passed. The picture moves through one shared value, which an
 * effect sets in motion when the picture comes into sight and an animated style turns into height
 * and tilt.
 */
import { Image } from "expo-image";
import { type ReactNode, useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, {
  Easing,
  FadeInDown,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { Icon, type IconName } from "./Icon";
import type { Picture } from "./pictures";
import { ThemedText } from "./Text";
import { Durations, Spacing, useTheme } from "./theme";
import { useOnScreen } from "./useOnScreen";

interface EmptyStateProps {
  icon?: IconName;
  /** In place of the icon. */
  illustration?: Picture;
  title: string;
  text?: string;
  /** Such as a button. */
  action?: ReactNode;
}

/** What a list or page says while it has nothing to show. */
export function EmptyState({
  icon = "sparkles-outline",
  illustration,
  title,
  text,
  action,
}: EmptyStateProps) {
  const theme = useTheme();
  return (
    <Animated.View entering={FadeInDown.duration(Durations.slow)} style={styles.column}>
      {illustration ? (
        <FloatingIllustration source={illustration} />
      ) : (
        <View style={[styles.disc, { backgroundColor: theme.accentSoft }]}>
          <Icon name={icon} size={30} color={theme.accent} />
        </View>
      )}
      <ThemedText type="heading" accessibilityRole="header" style={styles.words}>
        {title}
      </ThemedText>
      {text ? (
        <ThemedText secondary style={styles.words}>
          {text}
        </ThemedText>
      ) : null}
      {action ? <View style={styles.action}>{action}</View> : null}
    </Animated.View>
  );
}

/**
 * Timing of one leg, up or down. Six legs of 2600 ms make 15.6 seconds of movement each time the
 * picture comes into sight.
 */
const FLOAT = { duration: 2600, easing: Easing.inOut(Easing.sin) };
/** Up and down three times, then it rests: movement without end would tire eyes and battery. */
const FLOAT_LEGS = 6;

/** A picture that bobs a little when it comes into sight. */
export function FloatingIllustration({ source, size = 150 }: { source: Picture; size?: number }) {
  const isOnScreen = useOnScreen();
  const lift = useSharedValue(0);
  // The last argument of withRepeat reverses every second leg, so an even number of legs ends at
  // 0, where it began; an odd number would leave the picture raised. Out of sight, the plain 0
  // cancels a running animation, and the next time in sight starts from the beginning.
  useEffect(() => {
    lift.value = isOnScreen ? withRepeat(withTiming(1, FLOAT), FLOAT_LEGS, true) : 0;
  }, [isOnScreen, lift]);

  // At lift 0 the picture sits at its own height, tilted by -2 degrees; at 0.5 it is 4 points up
  // and straight; at 1 it is 8 points up and tilted by 2 degrees.
  const floating = useAnimatedStyle(() => ({
    transform: [{ translateY: -8 * lift.value }, { rotate: `${-2 + 4 * lift.value}deg` }],
  }));
  return (
    <Animated.View aria-hidden style={floating}>
      <Image source={source} contentFit="contain" style={{ width: size, height: size }} />
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  column: { alignItems: "center", gap: Spacing.two, padding: Spacing.five },
  disc: {
    alignItems: "center",
    borderRadius: 36,
    height: 72,
    justifyContent: "center",
    marginBottom: Spacing.one,
    width: 72,
  },
  words: { maxWidth: 300, textAlign: "center" },
  action: { marginTop: Spacing.two },
});
