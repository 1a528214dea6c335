import { createContext, useContext } from "react";
import type { Color } from "../ui/colors";

interface SlideColors {
  /** From the top left corner to the bottom right one. */
  gradient: readonly [Color, Color, Color];
  /** Laid over the gradient where white words stand on it. */
  shade: Color;
}

/** The slides take them in turns. */
const COLORS: readonly SlideColors[] = [
  { gradient: ["#1B1464", "#6A11CB", "#C471ED"], shade: "#1B1464" },
  { gradient: ["#F83600", "#FE8C00", "#F9D423"], shade: "#D42A00" },
  { gradient: ["#0F2027", "#2C5364", "#1CB5E0"], shade: "#0A1A24" },
  { gradient: ["#0B3D2E", "#11998E", "#38EF7D"], shade: "#06402F" },
  { gradient: ["#D9338B", "#FF5F9E", "#FFB199"], shade: "#9C1258" },
  { gradient: ["#3B2BD9", "#4F9DFF", "#00C6FB"], shade: "#2016A0" },
  { gradient: ["#232526", "#414345", "#6A11CB"], shade: "#121018" },
  { gradient: ["#8E2DE2", "#4A00E0", "#1B1464"], shade: "#1E0066" },
];

export function colorsOf(index: number): SlideColors {
  return COLORS[index % COLORS.length];
}

export const SlideColorsContext = createContext(COLORS[0]);

export function useShade(): Color {
  return useContext(SlideColorsContext).shade;
}
