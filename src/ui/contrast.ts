import type { Color } from "./colors";

/** The least contrast at which white text counts as readable. */
const READABLE = 3;
const BLEND_STEPS = 14;

export const DARK_INK = "#0B0E17";

/** WCAG 2.0: 1 for white itself, 21 for black. Takes "#RRGGBB" only. */
export function whiteContrast(color: Color): number {
  const [red, green, blue] = channelsOf(color).map((channel) => linear(channel / 255));
  return 1.05 / (0.2126 * red + 0.7152 * green + 0.0722 * blue + 0.05);
}

export function isWhiteReadableOn(color: Color): boolean {
  return whiteContrast(color) >= READABLE;
}

/** The colour of texts and icons that lie on this one. */
export function inkOn(fill: Color): Color {
  return isWhiteReadableOn(fill) ? "#FFFFFF" : DARK_INK;
}

/** The colour nearest to `end`, on the way to `start`, that still carries white text. */
export function readableGradientEnd(start: Color, end: Color): Color {
  if (isWhiteReadableOn(end) || !isWhiteReadableOn(start)) return end;
  let tooLight = 0;
  let readable = 1;
  for (let step = 0; step < BLEND_STEPS; step++) {
    const middle = (tooLight + readable) / 2;
    if (isWhiteReadableOn(blend(end, start, middle))) readable = middle;
    else tooLight = middle;
  }
  return blend(end, start, readable);
}

function blend(from: Color, to: Color, share: number): Color {
  const target = channelsOf(to);
  const mixed = channelsOf(from).map((channel, index) =>
    Math.round(channel + (target[index] - channel) * share),
  );
  return `#${mixed.map((channel) => channel.toString(16).padStart(2, "0")).join("")}`.toUpperCase();
}

function channelsOf(color: Color): number[] {
  return [1, 3, 5].map((start) => Number.parseInt(color.slice(start, start + 2), 16));
}

function linear(channel: number): number {
  // 0.03928 is what WCAG 2.0 prints; the exact threshold differs in the fourth digit.
  return channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
}
