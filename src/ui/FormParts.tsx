import { StyleSheet, View } from "react-native";
import Animated, { FadeIn, FadeInUp } from "react-native-reanimated";
import { ThemedText } from "./Text";
import { Durations, Spacing, useTheme } from "./theme";

/** For a field whose Enter key leads to the next one. */
export const GOES_ON = { returnKeyType: "next", submitBehavior: "submit" } as const;

/**
 * For the last field of a form. A phone puts its keyboard away to show what comes of it; a browser, which only knows
 * `blurOnSubmit`, leaves the cursor where it is for the next try.
 */
export const SENDS = { returnKeyType: "go", submitBehavior: "blurAndSubmit", blurOnSubmit: false } as const;

const SECRET = { secureTextEntry: true, autoCapitalize: "none" } as const;

/** For a field that takes the password of this account. Password managers fill it in. */
export const CURRENT_PASSWORD = {
  ...SECRET,
  icon: "lock-closed-outline",
  autoComplete: "current-password",
  textContentType: "password",
} as const;

/** For one that takes a password to come, which they suggest. */
export const NEW_PASSWORD = {
  ...SECRET,
  autoComplete: "new-password",
  textContentType: "newPassword",
} as const;

/** Opens a form: what it is for, and what to have at hand. */
export function FormHead({ title, text }: { title: string; text: string }) {
  return (
    <Animated.View entering={FadeInUp.duration(Durations.slow)} style={styles.head}>
      <ThemedText type="title" accessibilityRole="header">
        {title}
      </ThemedText>
      <ThemedText secondary>{text}</ThemedText>
    </Animated.View>
  );
}

/** Above what it names, in a form whose parts stand apart. */
export function Caption({ text }: { text: string }) {
  return (
    <ThemedText type="caption" secondary accessibilityRole="header" style={styles.caption}>
      {text}
    </ThemedText>
  );
}

/** Why the last attempt failed. */
export function FormError({ text }: { text: string | null }) {
  const { danger } = useTheme();
  return (
    <View accessibilityLiveRegion="polite" style={!text && styles.absent}>
      {text ? (
        <Animated.View entering={FadeIn.duration(200)}>
          <ThemedText type="bodyStrong" style={[styles.error, { color: danger }]}>
            {text}
          </ThemedText>
        </Animated.View>
      ) : null}
    </View>
  );
}

/** For a form in a sheet. */
export const SHEET_FORM = {
  gap: Spacing.three,
  paddingBottom: Spacing.three, // for the glow of the button
  paddingHorizontal: Spacing.four,
  paddingTop: Spacing.two,
};

const styles = StyleSheet.create({
  head: { gap: Spacing.two, marginBottom: Spacing.two },
  caption: { marginBottom: -Spacing.two, marginLeft: Spacing.one, marginTop: Spacing.two },
  error: { fontSize: 15 },
  // Always there, or screen readers would miss its first text; it must not take up a gap meanwhile.
  absent: { position: "absolute" },
});
