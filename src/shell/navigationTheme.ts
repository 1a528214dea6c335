/*
 * Translates the app's colours and fonts into the shape that the navigator's ThemeProvider
 * expects.
 */
import type { Theme as NavigationTheme } from "expo-router";
import type { Scheme, Theme } from "../ui/colors";
import { Fonts } from "../ui/theme";

/** For what the navigator draws by itself. */
export function navigationTheme(scheme: Scheme, colors: Theme): NavigationTheme {
  // Headers take the background's colour through card. The weights shift by a step: the
  // navigator's bold is Fonts.semibold at 600, and its heavy is Fonts.bold at 700.
  return {
    dark: scheme === "dark",
    colors: {
      primary: colors.accent,
      background: colors.background,
      card: colors.background,
      text: colors.text,
      border: colors.border,
      notification: colors.danger,
    },
    fonts: {
      regular: { fontFamily: Fonts.regular, fontWeight: "400" },
      medium: { fontFamily: Fonts.medium, fontWeight: "500" },
      bold: { fontFamily: Fonts.semibold, fontWeight: "600" },
      heavy: { fontFamily: Fonts.bold, fontWeight: "700" },
    },
  };
}
