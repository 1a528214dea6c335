/*
 * Draws the bird and the bear as SVG text in the fox's manner, with eyes, arms, paws and body
 * borrowed from it. The faces work alone, as the bird does; `bear` sets its head on the fox's body
 * in another coat and takes the same arm objects, so the fox's poses fit it too.
 */
import { CREAM, INK, MOUTH, PINK, ROSE } from "./colours.mjs";
import { arch, arm, body, eye, lid, paw } from "./fox.mjs";
import { at, clipped, joined, mirrored } from "./svg.mjs";

const line = (d, width = 8) => `<path fill="none" stroke-width="${width}" d="${d}"/>`;
/**
 * Builds the four pairs and picks one. There is no fallback as in the fox's head: another name
 * would put the word undefined into the markup. Arches sit 8 lower than open eyes, the same step
 * as between the fox's defaults.
 */
const eyes = (kind, gap, y) =>
  ({
    open: eye(-gap, y) + eye(gap, y),
    happy: arch(-gap, y + 8) + arch(gap, y + 8),
    closed: lid(-gap, y) + lid(gap, y),
    wink: eye(-gap, y) + arch(gap, y + 8),
  })[kind];
/**
 * The height follows the width: a radius of 16 gives 9.92.
 */
const cheeks = (x, y, r = 16) =>
  `<g fill="${PINK}" stroke="none" opacity=".55">${mirrored(`<ellipse cx="${x}" cy="${y}" rx="${r}" ry="${r * 0.62}"/>`)}</g>`;

const EGG = "M0-104C62-104 104-58 104 8C104 70 62 104 0 104C-62 104-104 70-104 8C-104-58-62-104 0-104Z";
const CREST = "M-26-92C-34-116-24-134-8-138Q0-140 0-130Q12-146 26-140C40-134 36-112 26-92Z";
const WING = "M82-16C118-20 140 6 138 40Q136 52 124 46C120 60 108 66 94 62C78 44 72 12 82-16Z";

/** A round bird, 270 wide, centred on its body. `wings`: how far they are raised, in degrees. */
export function bird({ look = "open", wings = 0, feet = true, beak = "closed" } = {}) {
  // The path is the right wing, turned about its root at 84,10. The minus makes a positive angle
  // lift it, and mirroring afterwards raises the left one equally.
  const wing = `<g transform="rotate(${-wings} 84 10)"><path fill="url(#sun)" d="${WING}"/></g>`;
  const foot = `<path fill="none" stroke-width="22" d="M34 98V116M22 118H48"/><path fill="none" stroke="#FF8E53" stroke-width="8" d="M34 98V116M22 118H48"/>`;
  // Feet and wings come before the egg, which hides their inner ends.
  return (
    (feet ? mirrored(foot) : "") +
    mirrored(wing) +
    joined(`<path d="${CREST}"/><path d="${EGG}"/>`, "url(#sun)") +
    clipped(
      EGG,
      `<ellipse cy="74" rx="74" ry="62" fill="${CREAM}"/><path fill="#C2315C" opacity=".13" fill-rule="evenodd" d="M-120-120H120V120H-120ZM-130-40C-130 40-80 90-10 90C50 90 90 40 90-30C90-140-130-140-130-40Z"/>`,
    ) +
    `<path fill="none" stroke="#FFF" stroke-width="8" opacity=".7" d="M-84-32C-78-52-66-68-50-78"/>` +
    eyes(look, 46, -14) +
    cheeks(76, 20) +
    (beak === "open"
      ? `<path fill="${MOUTH}" stroke-width="7" d="M-18 12L0 46L18 12Z"/><path fill="#FF8E53" stroke-width="7" d="M-22 10Q0-14 22 10Q0 22-22 10Z"/>`
      : `<path fill="#FF8E53" stroke-width="7" d="M-20 8Q0-14 20 8Q10 30 0 30Q-10 30-20 8Z"/>`)
  );
}

const BEAR = "M0-96C80-96 128-52 128 12C128 70 78 100 0 100C-78 100-128 70-128 12C-128-52-80-96 0-96Z";

/** Centred on the face, 270 wide. */
export function bearHead({ look = "open", mouth = "smile" } = {}) {
  const ear = '<circle cx="88" cy="-80" r="36"/>';
  // The face is filled a second time to cover the lower part of the inner ears. A mouth other than
  // `open` gives the smile.
  return (
    joined(`${mirrored(ear)}<path d="${BEAR}"/>`, "url(#sea)") +
    mirrored(`<circle cx="90" cy="-80" r="17" fill="${ROSE}" stroke="none"/>`) +
    `<path fill="url(#sea)" stroke="none" d="${BEAR}"/>` +
    clipped(
      BEAR,
      `<path fill="${INK}" opacity=".12" fill-rule="evenodd" d="M-140-120H140V120H-140ZM-160-40C-160 50-80 86-10 86C60 86 110 40 110-30C110-150-160-150-160-40Z"/>`,
    ) +
    `<path fill="none" stroke="#FFF" stroke-width="8" opacity=".6" d="M-104-22C-98-42-84-58-66-68"/>` +
    `<ellipse cy="44" rx="48" ry="36" fill="${CREAM}" stroke="none"/>` +
    `<path fill="${INK}" stroke="none" d="M-16 24Q0 16 16 24Q19 33 0 42Q-19 33-16 24Z"/>` +
    (mouth === "open"
      ? `<path fill="${MOUTH}" stroke-width="7" d="M-18 50Q0 56 18 50Q16 72 0 72Q-16 72-18 50Z"/>`
      : line("M-18 50C-14 61-3 61 0 50C3 61 14 61 18 50", 7)) +
    eyes(look, 62, 4) +
    cheeks(94, 36, 17)
  );
}

/** The whole bear, sitting; its origin is the neck, as the fox's is. */
export function bear(face, { turn = 0, arms = [], held = "" } = {}) {
  const coat = "url(#deep)";
  const build = { scale: 0.92 };
  // The coat is added to every limb so that the arms match the body; it also replaces a coat the
  // limb brings along. The head lies between the arms and the paws, so paws can rest on the face.
  return (
    at([0, 0], body({ coat }) + arms.map((limb) => arm({ ...limb, coat })).join(""), build) +
    at([0, -92], bearHead(face), { turn, scale: 1.04 }) +
    at([0, 0], held + arms.map(paw).join(""), build)
  );
}
