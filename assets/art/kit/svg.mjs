import { gradients, INK } from "./colours.mjs";

/** A whole drawing: lines are ink unless a part says otherwise, and only the gradients in use come along. */
export function drawing(width, height, content, definitions = "", line = INK) {
  const used = Object.keys(gradients).filter((id) => content.includes(`url(#${id})`));
  const defs = definitions + used.map((id) => gradients[id]).join("");
  return indented(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">` +
      (defs && `<defs>${defs}</defs>`) +
      `<g stroke="${line}" stroke-width="${LINE}" stroke-linejoin="round" stroke-linecap="round">${content}</g></svg>`,
  );
}

/** The one weight of line in all pictures, at 512 units a picture. */
export const LINE = 9;

/** Parts moved, then turned by degrees, then scaled, around their own origin. */
export function at([x, y], content, { turn = 0, scale = 1, flip = false } = {}) {
  const steps = [
    (x || y) && `translate(${round(x)} ${round(y)})`,
    turn && `rotate(${round(turn)})`,
    (scale !== 1 || flip) && `scale(${flip ? `${-scale} ${scale}` : scale})`,
  ].filter(Boolean);
  return steps.length ? `<g transform="${steps.join(" ")}">${content}</g>` : content;
}

/** A part drawn smaller, whose line keeps most of its weight, so that large and small things look drawn by one pen. */
export function small(point, content, scale, options = {}) {
  const factor = scale ** -0.7;
  const thick = content.replace(
    /stroke-width="([\d.]+)"/g,
    (_, width) => `stroke-width="${round(width * factor)}"`,
  );
  return at(point, `<g stroke-width="${round(LINE * factor)}">${thick}</g>`, { scale, ...options });
}

/** The same part on the left and on the right. */
export const mirrored = (part) => `${part}<g transform="scale(-1 1)">${part}</g>`;

/** Shapes that read as one body: one line around them all, none where they meet. */
export function joined(shapes, fill) {
  return `<g stroke-width="${LINE * 2}" fill="${INK}">${shapes}</g><g stroke="none" fill="${fill}">${shapes}</g>`;
}

/** Grows what it is given by 12 units, round corners included: twice a blur, cut off near its outer end. */
export const RIM = `<filter id="rim" x="-10%" y="-10%" width="120%" height="120%">${'<feGaussianBlur stdDeviation="4.5"/><feComponentTransfer><feFuncA type="linear" slope="24" intercept="-2"/></feComponentTransfer>'.repeat(2)}<feColorMatrix values="0 0 0 0 1 0 0 0 0 1 0 0 0 0 1 0 0 0 1 0"/><feMerge><feMergeNode/><feMergeNode in="SourceGraphic"/></feMerge></filter>`;

let clips = 0;

/** Content cut to a path. */
export function clipped(path, content) {
  const id = `cut${++clips}`;
  return `<clipPath id="${id}"><path d="${path}"/></clipPath><g clip-path="url(#${id})" stroke="none">${content}</g>`;
}

export const round = (value) => Math.round(value * 10) / 10;

/** Numbers that differ, but are the same at every run. */
export function dice(seed) {
  let state = seed;
  return (from = 0, to = 1) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return from + (state / 2 ** 32) * (to - from);
  };
}

/** One element a line. Clips are counted anew in each drawing, so that a change to one leaves the others' files alone. */
function indented(markup) {
  let depth = 0;
  const names = new Map();
  return `${markup
    .replace(/cut\d+/g, (id) => names.get(id) ?? names.set(id, `cut${names.size + 1}`).get(id))
    .replace(/></g, ">\n<")
    .split("\n")
    .map((line) => {
      if (line.startsWith("</")) depth--;
      const text = "  ".repeat(depth) + line;
      if (!line.startsWith("</") && !line.endsWith("/>") && !line.includes("</")) depth++;
      return text;
    })
    .join("\n")}\n`;
}
