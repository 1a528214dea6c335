/*
 * Lays out a full page with a mark, a title and an optional subtitle above whatever the caller
 * puts in, all of it scrolling, and a footer that stays below. The mark sends out a few ripples
 * when it appears and then rests; for people who want less motion it rests from the start.
 */
import { type ReactNode, useEffect } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import Animated, {
  Easing,
  FadeInDown,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { GradientMark } from "../ui/GradientMark";
import type { IconName } from "../ui/Icon";
import { KeyboardSpacer } from "../ui/keyboard";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { useReduceMotion } from "../ui/useReduceMotion";

interface GateLayoutProps {
  icon: IconName;
  title: string;
  subtitle?: string;
  children?: ReactNode;
  /** Buttons that stay in sight while the rest scrolls. */
  footer?: ReactNode;
}

/** A whole page that stands between the person and the app until something is done. */
export function GateLayout({ icon, title, subtitle, children, footer }: GateLayoutProps) {
  // The bottom inset goes to whichever part is lowest: the footer if there is one, otherwise the
  // scrolling content. Adding it to both would leave a gap above the footer.
  const insets = useSafeAreaInsets();
  return (
    <View style={styles.page}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        showsVerticalScrollIndicator={false}
        style={styles.page}
        contentContainerStyle={[
          styles.content,
          { paddingTop: insets.top + Spacing.five, paddingBottom: footer ? Spacing.three : insets.bottom },
        ]}
      >
        <Animated.View entering={FadeInDown.duration(280)} style={styles.head}>
          <GateMark icon={icon} />
          <ThemedText type="title" accessibilityRole="header" style={styles.centered}>
            {title}
          </ThemedText>
          {subtitle ? (
            <ThemedText secondary style={[styles.subtitle, styles.centered]}>
              {subtitle}
            </ThemedText>
          ) : null}
        </Animated.View>
        {children}
      </ScrollView>
      {footer ? (
        <View style={[styles.footer, { paddingBottom: insets.bottom + Spacing.three }]}>{footer}</View>
      ) : null}
      <KeyboardSpacer />
    </View>
  );
}

const RIPPLE_MS = 2600;
const RIPPLES = 3;

export function GateMark({ icon }: { icon: IconName }) {
  const theme = useTheme();
  const isStill = useReduceMotion();
  // Starts at the end value when motion is reduced, so that not even the first frame shows the
  // ring.
  const progress = useSharedValue(isStill ? 1 : 0);

  // Also runs when the setting changes while the page is open: assigning a plain 1 stops a running
  // animation. Otherwise there are 3 ripples of 2600 ms, 7.8 seconds in all.
  useEffect(() => {
    if (isStill) progress.value = 1;
    else
      progress.value = withRepeat(
        withTiming(1, { duration: RIPPLE_MS, easing: Easing.out(Easing.quad) }),
        RIPPLES,
      );
  }, [isStill, progress]);

  // At progress 0 the ring has opacity 0.45 and its own size, halfway 0.225 and 1.25 times the
  // size, and at 1 it is invisible at 1.5 times. Ending at 1 therefore leaves no ring behind.
  const ripple = useAnimatedStyle(() => ({
    opacity: 0.45 * (1 - progress.value),
    transform: [{ scale: 1 + 0.5 * progress.value }],
  }));

  return (
    <View style={styles.space}>
      <Animated.View style={[styles.ring, { borderColor: theme.accent }, ripple]} />
      <GradientMark icon={icon} />
    </View>
  );
}

/**
 * `space` has a fixed size and `ring` is positioned absolutely, so the ripple neither pushes the
 * mark aside nor moves the title.
 */
const styles = StyleSheet.create({
  page: { flex: 1 },
  content: { gap: Spacing.three, paddingHorizontal: Spacing.four },
  head: { alignItems: "center", gap: Spacing.two },
  centered: { textAlign: "center" },
  subtitle: { fontSize: 15 },
  footer: { gap: Spacing.one, paddingHorizontal: Spacing.four, paddingTop: Spacing.two },
  space: { alignItems: "center", height: 120, justifyContent: "center", width: 120 },
  ring: { borderRadius: 30, borderWidth: 2, height: 84, position: "absolute", width: 84 },
});
