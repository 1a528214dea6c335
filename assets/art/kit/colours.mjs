/**
 * Holds the palette of the drawings and their gradients as ready SVG definitions. The plain
 * colours go straight into attributes, while a gradient is named by its id, so its definition has
 * to stand in the same document as the shape that uses it.
 */
export const INK = "#2A1763";
export const CREAM = "#FFF3E6";
export const VIOLET = "#7C5CFF";
export const CYAN = "#22D3EE";
export const PINK = "#FF6B8B";
export const ROSE = "#FF9DB4";
export const AMBER = "#FFC857";
export const MOUTH = "#C2315C";

/**
 * Stops are spread evenly by i / (n - 1): two colours lie at 0 and 1, three at 0, 0.5 and 1. A
 * single colour would give 0 / 0, so at least two are needed. Beyond `from` and `to` the end
 * colours continue.
 */
const vertical = (id, from, to, ...stops) =>
  `<linearGradient id="${id}" gradientUnits="userSpaceOnUse" x1="0" y1="${from}" x2="0" y2="${to}">${stops
    .map((colour, i) => `<stop offset="${i / (stops.length - 1)}" stop-color="${colour}"/>`)
    .join("")}</linearGradient>`;

/** By the id that parts name in `url(#…)`. */
export const gradients = {
  fur: vertical("fur", -170, 110, "#AD9BFF", "#7052F6"),
  sun: vertical("sun", -130, 110, "#FFDB6E", "#FFAA3B"),
  sea: vertical("sea", -110, 100, "#6BE3F5", "#2A9BE8"),
  call: vertical("call", -170, 170, "#7C5CFF", "#2F1E9E"),
  dusk: vertical("dusk", -130, 90, "#8B6CFF", "#FF9DB4"),
  case: vertical("case", -104, 114, "#FF8FA9", "#F0557C"),
  wood: vertical("wood", -160, 184, "#9A83FF", "#6A4CF0"),
  card: vertical("card", 262, 436, "#FFC07A", "#E8964A"),
  world: vertical("world", 450, 970, "#FFA3B5", "#B76CF0", "#5F43EA"),
  gold: vertical("gold", 600, 830, "#FFE08A", "#FFB13D"),
  deep: vertical("deep", 0, 170, "#2A93E0", "#52C8F2"),
  ring: `<linearGradient id="ring" x2="1" y2="1"><stop stop-color="${CYAN}"/><stop offset=".5" stop-color="#7C6CFF"/><stop offset="1" stop-color="#C471ED"/></linearGradient>`,
  lens: vertical("lens", -10, 40, "#5B3CE0", "#22D3EE"),
  moon: vertical("moon", -110, 120, "#FFE08A", "#FFB84D"),
  coat: vertical("coat", 0, 170, "#6748EA", "#8E72FF"),
};
