/*
 * Builds, for each accent, the light and dark colours that replace part of the theme. Violet
 * copies them from the base palettes; the others go through `accent`, which derives the ink and
 * the gradient's end from contrast. The colours are worked out once, when the module loads, while
 * labels are getters and are translated at each read.
 */
import { t } from "../foundation/i18n";
import type { AccentName } from "../foundation/rules/accentNames";
import { type Color, Colors, type Scheme, type Theme } from "./colors";
import { inkOn, readableGradientEnd } from "./contrast";

/** The part of the theme that an accent replaces. */
type AccentColors = Pick<
  Theme,
  "accent" | "accentSoft" | "onAccent" | "gradientStart" | "gradientEnd" | "bubbleOut" | "readTick"
>;

export interface Accent extends Readonly<Record<Scheme, AccentColors>> {
  /** In the current language at each read. */
  readonly label: string;
}

/**
 * The record type demands an entry for each `AccentName`, so a new name does not compile until it
 * has its colours here.
 */
export const ACCENTS: Readonly<Record<AccentName, Accent>> = {
  violet: {
    get label() {
      return t("Violet");
    },
    light: accentOf(Colors.light),
    dark: accentOf(Colors.dark),
  },
  ocean: {
    get label() {
      return t("Ocean");
    },
    light: accent("#0A7CFF", "#0A7CFF", "#38BDF8", "rgba(10,124,255,0.12)", "#CFE6FF"),
    dark: accent("#3D9BFF", "#1A7FFF", "#5AC8FA", "rgba(61,155,255,0.18)", "#CFE6FF"),
  },
  sunset: {
    get label() {
      return t("Sunset");
    },
    light: accent("#EE5A24", "#EE5A24", "#FF9F43", "rgba(238,90,36,0.12)", "#FFE0CC"),
    dark: accent("#FF7A45", "#F2542D", "#FFA94D", "rgba(255,122,69,0.18)", "#FFE0CC"),
  },
  forest: {
    get label() {
      return t("Forest");
    },
    light: accent("#128A5E", "#128A5E", "#2FBF71", "rgba(18,138,94,0.12)", "#CDEFE0"),
    dark: accent("#35C48A", "#139A6B", "#4ADE80", "rgba(53,196,138,0.18)", "#CDEFE0"),
  },
  rose: {
    get label() {
      return t("Rose");
    },
    light: accent("#D63384", "#D63384", "#FF6FA8", "rgba(214,51,132,0.12)", "#FFD6EA"),
    dark: accent("#FF5CA8", "#E0457B", "#FF8FC2", "rgba(255,92,168,0.18)", "#FFD6EA"),
  },
  graphite: {
    get label() {
      return t("Graphite");
    },
    light: accent("#2B3040", "#2B3040", "#5A6275", "rgba(43,48,64,0.1)", "#D5D8E0"),
    dark: accent("#B8BFD0", "#3A4152", "#6B7488", "rgba(184,191,208,0.16)", "#E4E7EE"),
  },
};

/** `color` is for text, icons and badges; the gradient fills buttons and bubbles and must carry white text. */
function accent(color: Color, start: Color, wishedEnd: Color, soft: Color, readTick: Color): AccentColors {
  // Ocean's light end, #38BDF8, is too pale for white text and becomes #1E98FC; graphite's #5A6275
  // already carries it and stays. `onAccent` follows `color`, not the gradient: dark graphite has
  // dark ink on its pale accent, though its gradient carries white.
  return {
    accent: color,
    accentSoft: soft,
    onAccent: inkOn(color),
    gradientStart: start,
    gradientEnd: readableGradientEnd(start, wishedEnd),
    bubbleOut: start,
    readTick,
  };
}

/**
 * Picks the accent's keys one by one, so violet has the same shape as the others and does not
 * bring the whole palette along.
 */
function accentOf(theme: Theme): AccentColors {
  const { accent, accentSoft, onAccent, gradientStart, gradientEnd, bubbleOut, readTick } = theme;
  return { accent, accentSoft, onAccent, gradientStart, gradientEnd, bubbleOut, readTick };
}
