import type { Scheme, Theme } from "../ui/colors";
import { useTheme } from "../ui/theme";

/** Calls are dark, however the phone looks otherwise: faces stand out, and the screen doesn't light up a room. */
export const CALL_SCHEME: Scheme = "dark";

export function useCallTheme(): Theme {
  return useTheme(CALL_SCHEME);
}
