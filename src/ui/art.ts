import { msg, t } from "../foundation/i18n";
import { STICKER_IDS, STICKER_PACK, type StickerId } from "../foundation/rules/stickerValues";
import { covers, illustrations, type Picture, stickers, wallpapers } from "./pictures";

export { illustrations as ILLUSTRATIONS, STICKER_PACK };

// Messages, plans and preferences hold these ids. Names and labels are in the current language at each read.

export interface Sticker {
  id: StickerId;
  emoji: string;
  readonly label: string;
  source: Picture;
}

/** In the order of the tray. */
export const STICKERS: readonly Sticker[] = [
  sticker("hi", "👋", msg("Hi")),
  sticker("lol", "😂", msg("LOL")),
  sticker("love", "😍", msg("Love")),
  sticker("thumbs-up", "👍", msg("Thumbs up")),
  sticker("clap", "👏", msg("Yay")),
  sticker("party", "🥳", msg("Party")),
  sticker("on-my-way", "🏃", msg("On my way")),
  sticker("cool", "😎", msg("Cool")),
  sticker("kiss", "😘", msg("Kiss")),
  sticker("coffee", "☕", msg("Coffee")),
  sticker("thinking", "🤔", msg("Thinking")),
  sticker("shocked", "😱", msg("Shocked")),
  sticker("sad", "🥺", msg("Sad")),
  sticker("grumpy", "😤", msg("Grumpy")),
  sticker("sleepy", "😴", msg("Sleepy")),
  sticker("peek", "🙈", msg("Peek")),
];
if (STICKERS.length !== STICKER_IDS.length) throw new Error("Every sticker needs its picture");

export interface Wallpaper {
  id: string;
  readonly name: string;
  /** What the picture itself is. */
  tone: "dark" | "light";
  /** How opaque the veil is that a chat lays over it; 0 for none. */
  dim: number;
  source: Picture;
}

export const WALLPAPERS: readonly Wallpaper[] = [
  wallpaper("doodles-night", msg("Night doodles"), "dark", 0),
  wallpaper("doodles-day", msg("Day doodles"), "light", 0),
  wallpaper("aurora", msg("Aurora"), "dark", 0.35),
  wallpaper("nebula", msg("Nebula"), "dark", 0.1),
  wallpaper("orbits", msg("Orbits"), "dark", 0.1),
  wallpaper("city", msg("City lights"), "dark", 0.45),
  wallpaper("haze", msg("Morning haze"), "light", 0.15),
  wallpaper("paper", msg("Paper"), "light", 0),
];

export interface PlanCover {
  id: string;
  readonly name: string;
  source: Picture;
}

export const PLAN_COVERS: readonly PlanCover[] = [
  cover("beach", msg("Beach")),
  cover("city", msg("City")),
  cover("mountains", msg("Mountains")),
  cover("roadtrip", msg("Road trip")),
  cover("camping", msg("Camping")),
  cover("party", msg("Party")),
  cover("ski", msg("Snow")),
  cover("dinner", msg("Dinner")),
];

/** Both as they came in a message, so of any type. */
export function stickerFor(pack: unknown, id: unknown): Sticker | null {
  return (pack === STICKER_PACK && STICKERS.find((sticker) => sticker.id === id)) || null;
}

export function wallpaperFor(id: string | null | undefined): Wallpaper | null {
  return WALLPAPERS.find((wallpaper) => wallpaper.id === id) ?? null;
}

/** The first one for a plan without a cover, or with one that this app does not know yet. */
export function coverFor(id: string | null | undefined): PlanCover {
  return PLAN_COVERS.find((cover) => cover.id === id) ?? PLAN_COVERS[0];
}

function sticker(id: StickerId, emoji: string, label: string): Sticker {
  return {
    id,
    emoji,
    source: stickers[id],
    get label() {
      return t(label);
    },
  };
}

function wallpaper(
  id: keyof typeof wallpapers,
  name: string,
  tone: Wallpaper["tone"],
  dim: number,
): Wallpaper {
  return {
    id,
    tone,
    dim,
    source: wallpapers[id],
    get name() {
      return t(name);
    },
  };
}

function cover(id: keyof typeof covers, name: string): PlanCover {
  return {
    id,
    source: covers[id],
    get name() {
      return t(name);
    },
  };
}
