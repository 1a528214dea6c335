/*
 * Draws the top of the welcome page: the planet before its glow, the name with a pulsing dot, a
 * headline and a tagline. Sizes follow the window, so the picture and its glow scale together.
 * Entrances run once on mounting, whereas isMoving governs the endless animations. When it is
 * false, the planet and glow take fixed poses and the pulsing ring isn't drawn at all.
 */
import { Image } from "expo-image";
import { StyleSheet, Text, useWindowDimensions, View } from "react-native";
import Animated, {
  type CSSAnimationKeyframes,
  type CSSAnimationProperties,
  FadeInDown,
  FadeInUp,
} from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { welcome } from "../../ui/pictures";
import { Brand, Fonts, Spacing, useTheme } from "../../ui/theme";

/** The app's name and what it is for, under a planet that floats while `isMoving`. */
export function WelcomeHero({ isMoving }: { isMoving: boolean }) {
  const theme = useTheme("dark");
  // The headline follows the width as well: at 375 it is 0.073 * 375, about 27.4, and from about
  // 411 upwards it stays at 30.
  const { width, height } = useWindowDimensions();
  // The tightest of three limits wins. A window of 400 by 800 allows 344 by width and 320 by
  // height, so the planet is 320 wide.
  const size = Math.min(0.86 * width, 0.4 * height, 380);
  // The glow is a quarter larger than the planet, and the negative margin centres it. At a size of
  // 320 it measures 400 and sticks out 40 on each side.
  const glow = { width: 1.25 * size, height: 1.25 * size, margin: -0.125 * size };
  return (
    <View style={styles.hero}>
      <Animated.View aria-hidden entering={FadeInDown.duration(700)} style={{ width: size, height: size }}>
        <Animated.View style={[styles.glow, isMoving ? GLOWING : GLOW_AT_REST]}>
          <Image source={welcome.glow} style={glow} />
        </Animated.View>
        <Animated.View style={isMoving ? FLOATING : FLOAT_AT_REST}>
          <Image source={welcome.planet} contentFit="contain" style={{ width: size, height: size }} />
        </Animated.View>
      </Animated.View>

      <Animated.View entering={FadeInUp.delay(150).duration(500)} style={styles.brand}>
        <Text accessibilityRole="header" accessibilityLabel={t("Tolvex")} style={styles.wordmark}>
          Tolvex
        </Text>
        <View aria-hidden style={styles.dot}>
          {isMoving && <Animated.View style={[styles.dot, styles.ring, PULSING]} />}
        </View>
      </Animated.View>
      <Animated.Text
        entering={FadeInUp.delay(260).duration(500)}
        style={[styles.headline, { color: theme.text, fontSize: Math.min(30, 0.073 * width) }]}
      >
        {t("Your people, in ")}
        <Text style={styles.orbit}>{t("orbit")}</Text>.
      </Animated.Text>
      <Animated.Text
        entering={FadeInUp.delay(340).duration(500)}
        style={[styles.tagline, { color: theme.textSecondary }]}
      >
        {t("Private chats, calls, a live map and Moments. Only for your friends.")}
      </Animated.Text>
    </View>
  );
}

/**
 * Also the first frame of the floating, so the pose at rest is one that the moving planet passes
 * through.
 */
const FLOAT_AT_REST = { transform: [{ translateY: 0 }, { rotate: "-1.5deg" }] };
const GLOW_AT_REST = { opacity: 0.75, transform: [{ scale: 0.96 }] };

const FLOATING = backAndForth({
  from: FLOAT_AT_REST,
  to: { transform: [{ translateY: -10 }, { rotate: "1.5deg" }] },
});
const GLOWING = backAndForth({
  from: GLOW_AT_REST,
  to: { opacity: 1, transform: [{ scale: 1.04 }] },
});
/**
 * The ring grows from the dot's 9 to about 31 across while it fades. It ends at opacity 0, so the
 * jump back to the start of each round can't be seen.
 */
const PULSING: CSSAnimationProperties = {
  animationName: {
    from: { opacity: 0.9, transform: [{ scale: 1 }] },
    to: { opacity: 0, transform: [{ scale: 3.4 }] },
  },
  animationDuration: 2400,
  animationIterationCount: "infinite",
  animationTimingFunction: "ease-out",
};

/** All in step with each other. */
function backAndForth(animationName: CSSAnimationKeyframes): CSSAnimationProperties {
  // The duration covers one direction, so there and back takes 6.8 seconds. Sharing it keeps the
  // planet's highest point and the glow's brightest moment together.
  return {
    animationName,
    animationDuration: 3400,
    animationDirection: "alternate",
    animationIterationCount: "infinite",
    animationTimingFunction: "ease-in-out",
  };
}

const DOT = 9;

/**
 * The ring takes the dot's style first and its own after it. Its zero margin must therefore
 * override the dot's 5, or the ring would sit off the dot's centre.
 */
const styles = StyleSheet.create({
  hero: { alignItems: "center", flexGrow: 1, gap: Spacing.two, justifyContent: "center" },
  glow: { ...StyleSheet.absoluteFill },
  brand: { alignItems: "flex-end", flexDirection: "row", gap: 6, marginTop: Spacing.two },
  wordmark: { color: "#FFFFFF", fontFamily: Fonts.display, fontSize: 19, letterSpacing: -0.4 },
  dot: { backgroundColor: Brand.cyan, borderRadius: DOT / 2, height: DOT, marginBottom: 5, width: DOT },
  ring: { marginBottom: 0, position: "absolute" },
  headline: {
    fontFamily: Fonts.display,
    letterSpacing: -1,
    lineHeight: 38,
    textAlign: "center",
  },
  orbit: { color: Brand.cyan },
  tagline: {
    fontFamily: Fonts.regular,
    fontSize: 16,
    lineHeight: 23,
    maxWidth: 320,
    textAlign: "center",
  },
});
