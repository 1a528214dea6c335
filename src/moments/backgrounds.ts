import type { MomentBackground } from "../model/moments";
import type { Color } from "../ui/colors";

/** Behind the words of a text moment, from the top left corner to the bottom right one. */
export const MOMENT_BACKGROUNDS: Readonly<Record<MomentBackground, readonly [Color, Color, Color]>> = {
  violet: ["#3B2BD9", "#7C6CFF", "#C471ED"],
  sunset: ["#F83600", "#FE8C00", "#F9D423"],
  ocean: ["#000851", "#1CB5E0", "#7FF0FF"],
  forest: ["#0B3D2E", "#11998E", "#38EF7D"],
  candy: ["#D9338B", "#FF5F9E", "#FFB199"],
  night: ["#0F2027", "#203A43", "#2C5364"],
};

export const BACKGROUND_KEYS = Object.keys(MOMENT_BACKGROUNDS) as MomentBackground[];

/** Marks everything that is for close friends. */
export const CLOSE_FRIENDS_GREEN = "#1FA971";

/** A newer app may know more of them. */
export function backgroundOf(key: string | null): readonly [Color, Color, Color] {
  return MOMENT_BACKGROUNDS[BACKGROUND_KEYS.find((known) => known === key) ?? "violet"];
}

/** These words are large already: doubled, they would leave the screen. */
export const LARGEST_WORDS = 1.3;

/** The fewer words, the larger. */
export function momentTextSize(text: string): number {
  if (text.length <= 30) return 38;
  if (text.length <= 80) return 30;
  return text.length <= 140 ? 25 : 21;
}
