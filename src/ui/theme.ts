import { Appearance } from "react-native";
import { Easing } from "react-native-reanimated";
import { create } from "zustand";
import { usePrefsStore } from "../foundation/prefs";
import { isAccentName } from "../foundation/rules/accentNames";
import { emojiFont } from "../platform/emojiFont";
import { ACCENTS } from "./accents";
import { type Color, Colors, type Scheme, type Theme } from "./colors";
import { DARK_INK, isWhiteReadableOn } from "./contrast";

export const Brand = {
  cyan: "#22D3EE",
  night: "#0A0E1A",
  /** Around an avatar with moments not yet seen. */
  ring: ["#22D3EE", "#7C6CFF", "#C471ED"],
} as const;

/** For people and chats without a picture. */
export const AVATAR_GRADIENTS = [
  ["#FF6B8B", "#FF8E53"],
  ["#5B4BFF", "#8B6CFF"],
  ["#12C2E9", "#5B4BFF"],
  ["#F7971E", "#FFD200"],
  ["#1FA971", "#3DD68C"],
  ["#C471ED", "#F64F59"],
  ["#4FACFE", "#00F2FE"],
  ["#8E2DE2", "#4A00E0"],
] as const;

export const Fonts = {
  regular: withEmoji("Inter_400Regular"),
  medium: withEmoji("Inter_500Medium"),
  semibold: withEmoji("Inter_600SemiBold"),
  bold: withEmoji("Inter_700Bold"),
  display: withEmoji("Unbounded_700Bold"),
  displaySemibold: withEmoji("Unbounded_600SemiBold"),
  mono: "monospace",
  emoji: emojiFont,
} as const;

function withEmoji(font: string): string {
  return emojiFont ? `${font}, ${emojiFont}` : font;
}

export const Spacing = { half: 2, one: 4, two: 8, three: 16, four: 24, five: 32, six: 64 } as const;

export const Radius = { xs: 6, sm: 10, md: 14, lg: 20, xl: 28, pill: 999 } as const;

/**
 * Whoever uses one sets `shadowColor`: the theme's `shadow`, or the accent for a glow. In the same style object:
 * browsers get one value made of all of them.
 */
export const Shadow = {
  soft: { shadowOpacity: 0.12, shadowRadius: 12, shadowOffset: { width: 0, height: 6 }, elevation: 4 },
  glow: { shadowOpacity: 0.35, shadowRadius: 16, shadowOffset: { width: 0, height: 8 }, elevation: 6 },
} as const;

export const Springs = {
  snappy: { damping: 18, stiffness: 260, mass: 0.8 },
  gentle: { damping: 22, stiffness: 160, mass: 1 },
  bouncy: { damping: 12, stiffness: 220, mass: 0.9 },
} as const;

/** In ms. */
export const Durations = { fast: 160, base: 220, slow: 320 } as const;

export const Timings = {
  fast: { duration: Durations.fast, easing: Easing.out(Easing.cubic) },
  base: { duration: Durations.base, easing: Easing.out(Easing.cubic) },
  slow: { duration: Durations.slow, easing: Easing.inOut(Easing.cubic) },
} as const;

export function useScheme(): Scheme {
  return useSchemeStore(({ scheme }) => scheme);
}

/** One subscription for all: nearly everything that is drawn asks, and browsers have a listener for each. */
const useSchemeStore = create<{ scheme: Scheme }>()(() => ({ scheme: currentScheme() }));
Appearance.addChangeListener(() => useSchemeStore.setState({ scheme: currentScheme() }));

function currentScheme(): Scheme {
  return Appearance.getColorScheme() === "dark" ? "dark" : "light";
}

/** Follows the phone's scheme, unless a screen is always dark and says so. */
export function useTheme(scheme?: Scheme): Theme {
  const phoneScheme = useScheme();
  const accent = usePrefsStore((prefs) => prefs.accent);
  return themeFor(scheme ?? phoneScheme, accent);
}

const themes = new Map<string, Theme>();

/** For code outside components. The same record each time, so that it can be compared by identity. */
export function themeFor(scheme: Scheme, accentName: string): Theme {
  const key = `${scheme}:${accentName}`;
  const known = themes.get(key);
  if (known) return known;
  const accent = ACCENTS[isAccentName(accentName) ? accentName : "violet"];
  const theme = { ...Colors[scheme], ...accent[scheme] };
  themes.set(key, theme);
  return theme;
}

interface BubbleInk {
  text: Color;
  /** Time, receipt, quoted reply and other lesser things in the bubble. */
  meta: Color;
  /** Absent where the theme's `readTick` is readable. */
  tick?: Color;
}

/** What to write with on a bubble whose gradient ends in this "#RRGGBB" colour. */
export function bubbleInk(color: Color): BubbleInk {
  return isWhiteReadableOn(color)
    ? { text: "#FFFFFF", meta: "rgba(255,255,255,0.78)" }
    : { text: DARK_INK, meta: "rgba(11,14,23,0.62)", tick: DARK_INK };
}
