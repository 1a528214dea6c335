import { msg } from "../../foundation/i18n";
import type { Color } from "../../ui/colors";

/** In pixels of the photo, whatever size it is shown at. */
export interface Point {
  x: number;
  y: number;
}

export interface DrawStroke {
  id: number;
  color: Color;
  /** In pixels of the photo. */
  width: number;
  points: readonly Point[];
}

export interface DrawSticker {
  id: number;
  kind: "text" | "emoji";
  value: string;
  color: Color;
  /** Its middle, as fractions of the photo's width and height. */
  x: number;
  y: number;
}

/** What lies on the photo, oldest first. Ids rise over both lists in the order in which the things were made. */
export interface Drawing {
  strokes: readonly DrawStroke[];
  stickers: readonly DrawSticker[];
}

export const PEN_COLORS = [
  { color: "#FFFFFF", name: msg("White") },
  { color: "#111111", name: msg("Black") },
  { color: "#FF3B30", name: msg("Red") },
  { color: "#FF9500", name: msg("Orange") },
  { color: "#FFCC00", name: msg("Yellow") },
  { color: "#34C759", name: msg("Green") },
  { color: "#0A84FF", name: msg("Blue") },
  { color: "#AF52DE", name: msg("Purple") },
] as const;

/** As fractions of the photo's longer edge. */
export const PEN_SIZES = [0.006, 0.012, 0.024] as const;

export const QUICK_EMOJIS = [
  ..."😂 ❤️ 😍 🔥 👍 😎 🎉 🥳 😢 😮 🙏 💯 ⭐ 👀 🌸 ☀️".split(" "),
] as readonly string[];

/** The way of a stroke, for a vector drawing. */
export function pathOf(points: readonly Point[]): string {
  const [first] = points;
  if (!first) return "";
  // A line of nearly no length: its round ends make a dot.
  const way = points.length > 1 ? points : [first, { x: round(first.x) + 0.1, y: first.y }];
  return `M${way.map(({ x, y }) => `${round(x)} ${round(y)}`).join(" L")}`;
}

/** Points closer together than this would only make the drawing slow. */
export function farEnough(last: Point | undefined, next: Point, least: number): boolean {
  return !last || Math.hypot(next.x - last.x, next.y - last.y) >= least;
}

/** Never larger than the photo is. */
export function drawnSize(width: number, height: number, maxEdge: number) {
  const scale = Math.min(1, maxEdge / Math.max(width, height));
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}

/** Without what was made last, wherever it was moved since. */
export function undoLast({ strokes, stickers }: Drawing): Drawing {
  const stroke = strokes.at(-1)?.id ?? -1;
  const sticker = stickers.at(-1)?.id ?? -1;
  return stroke > sticker
    ? { strokes: strokes.slice(0, -1), stickers }
    : { strokes, stickers: stickers.slice(0, -1) };
}

export function clampUnit(value: number): number {
  return Math.min(1, Math.max(0, value));
}

function round(value: number): number {
  return Math.round(value * 10) / 10;
}
