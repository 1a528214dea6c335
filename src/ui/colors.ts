/** "#RRGGBB", or an rgba() expression with an alpha. */
export type Color = string;
export type Scheme = "light" | "dark";

const light = {
  text: "#0F1426",
  textSecondary: "#5C6584",
  textTertiary: "#646C85",
  background: "#FFFFFF",
  surface: "#F3F4FA",
  surfaceRaised: "#E8EAF6",
  backgroundElement: "#F3F4FA",
  backgroundSelected: "#E8EAF6",
  border: "#E1E4F0",
  accent: "#5B4BFF",
  accentSoft: "rgba(91,75,255,0.12)",
  onAccent: "#FFFFFF",
  gradientStart: "#5B4BFF",
  gradientEnd: "#8B6CFF",
  bubbleOut: "#5B4BFF",
  bubbleOutText: "#FFFFFF",
  bubbleIn: "#EEF0F8",
  bubbleInText: "#0F1426",
  readTick: "#DDD8FF",
  danger: "#E0405A",
  success: "#1FA971",
  warning: "#E39A2B",
  online: "#1FA971",
  scrim: "rgba(15,20,38,0.45)",
  glass: "rgba(255,255,255,0.72)",
  glassSolid: "rgba(255,255,255,0.95)",
  shadow: "#1B1F3B",
};

/** What a screen draws with: one flat record, the same object for as long as scheme and accent stay. */
export type Theme = Readonly<Record<keyof typeof light, Color>>;
export type ThemeColor = keyof Theme;

const dark: Theme = {
  text: "#F4F6FB",
  textSecondary: "#A0A9C4",
  textTertiary: "#6E7796",
  background: "#0A0E1A",
  surface: "#131A2B",
  surfaceRaised: "#1B2440",
  backgroundElement: "#131A2B",
  backgroundSelected: "#1B2440",
  border: "#242D4A",
  accent: "#7C6CFF",
  accentSoft: "rgba(124,108,255,0.16)",
  onAccent: "#FFFFFF",
  gradientStart: "#5E4DFF",
  gradientEnd: "#9B7BFF",
  bubbleOut: "#5E4DFF",
  bubbleOutText: "#FFFFFF",
  bubbleIn: "#1A2238",
  bubbleInText: "#F4F6FB",
  readTick: "#C9C2FF",
  danger: "#FF6B7A",
  success: "#3DD68C",
  warning: "#FFB454",
  online: "#3DD68C",
  scrim: "rgba(4,6,14,0.62)",
  glass: "rgba(19,26,43,0.72)",
  glassSolid: "rgba(17,23,40,0.96)",
  shadow: "#000000",
};

/** The palettes before the user's accent is laid over them. */
export const Colors: Readonly<Record<Scheme, Theme>> = { light, dark };
