/*
 * Makes each wallpaper as a function, kept by id, that returns a 1080 by 2400 SVG as text. A
 * picture is a pair: the content to paint, and the gradients, filters and masks that the content
 * calls by `url(#id)`. Small helpers write pieces of both, and they run once, when the module
 * loads; calling a wallpaper only wraps its finished strings. Whatever looks random comes from
 * `dice` with a fixed seed, so the order of the rolls is part of the picture: one more roll
 * changes all that follow from the same dice.
 */
import { dice, drawing } from "./kit/svg.mjs";

/**
 * The size is also written out as digits in `fill` and in many paths below, which have to change
 * along with these two.
 */
const WIDTH = 1080;
const HEIGHT = 2400;
/**
 * Covers the whole picture, so it has to be the first piece of the content. The paint may be a
 * colour or a reference such as `url(#sky)`, which then needs its gradient in the definitions.
 */
const fill = (paint) => `<path fill="${paint}" d="M0 0H1080V2400H0Z"/>`;

/**
 * Runs from top to bottom with the colours at even distances: four of them stop at 0, 0.33, 0.67
 * and 1. It takes at least two, since a single one would divide 0 by 0.
 */
const fade = (id, ...colours) =>
  `<linearGradient id="${id}" x2="0" y2="1">${colours
    .map(
      (colour, i) =>
        `<stop offset="${Math.round((i / (colours.length - 1)) * 100) / 100}" stop-color="${colour}"/>`,
    )
    .join("")}</linearGradient>`;

/** Our things and friends in one line, each about 120 wide around its middle. */
const DOODLES = [
  // fox
  "M-44-22C-42-44-32-58-24-62Q-20-64-17-60L-6-42Q0-44 6-42L17-60Q20-64 24-62C32-58 42-44 44-22C48-10 54-2 60 4L48 10C40 34 20 44 0 44C-20 44-40 34-48 10L-60 4C-54-2-48-10-44-22ZM-20 0V6M20 0V6M-5 16H5L0 22Z",
  // bubble with three dots
  "M-36-44H36Q56-44 56-24V12Q56 32 36 32H-8Q-20 48-40 50Q-34 42-34 32Q-56 32-56 12V-24Q-56-44-36-44ZM-24-6V-5M0-6V-5M24-6V-5",
  // paper plane
  "M58-40L-56-8L-20 8L58-40L-8 18L-20 8L-16 44L-2 26L26 40L58-40",
  // planet
  "M32-6A34 34 0 1 1-30-16A34 34 0 0 1 32-6M-32 10C-58 24-68 34-62 40C-54 48 62-6 64-24C64-32 50-32 30-24",
  // heart
  "M0 42C-52 10-56-34-26-40C-10-42 0-32 0-20C0-32 10-42 26-40C56-34 52 10 0 42Z",
  // star
  "M0-46C6-16 16-6 46 0C16 6 6 16 0 46C-6 16-16 6-46 0C-16-6-6-16 0-46Z",
  // phone
  "M-20-56H20Q32-56 32-44V44Q32 56 20 56H-20Q-32 56-32 44V-44Q-32-56-20-56ZM-8 42H8M-10-44H10",
  // mug
  "M-40-18H28V20Q28 44 4 44H-16Q-40 44-40 20ZM28-8C58-12 58 28 28 24M-20-34C-26-42-14-46-20-56M4-34C-2-42 10-46 4-56",
  // bird
  "M-8-42C-10-56 0-60 4-52C10-60 18-54 12-42C36-36 44-18 44 4C44 30 24 46 0 46C-24 46-44 30-44 4C-44-20-30-38-8-42ZM-16-8V-4M16-8V-4M-7 6H7L0 16ZM-14 46V56M14 46V56",
  // letter
  "M-48-34H48Q56-34 56-26V28Q56 36 48 36H-48Q-56 36-56 28V-26Q-56-34-48-34ZM-54-30L0 10L54-30",
  // moon
  "M10-46C-30-42-50-6-36 24C-22 52 18 56 38 30C6 34-14 4 10-46Z",
  // camera
  "M-48-24H-26L-16-38H16L26-24H48Q56-24 56-16V30Q56 38 48 38H-48Q-56 38-56 30V-16Q-56-24-48-24ZM20 6A20 20 0 1 1-20 6A20 20 0 0 1 20 6",
  // note
  "M-22 34V-36L32-46V22M-22 34A14 11 0 1 1-50 34A14 11 0 0 1-22 34M32 22A14 11 0 1 1 4 22A14 11 0 0 1 32 22M-22-16L32-26",
  // bear
  "M-30-30C-52-36-50-62-30-56Q-22-54-18-42Q0-48 18-42C22-54 24-54 30-56C50-62 52-36 30-30C46-20 50-4 50 4C50 30 28 44 0 44C-28 44-50 30-50 4C-50-4-46-20-30-30ZM-20-4V0M20-4V0M-8 14H8L0 22Z",
];

/** Rows of doodles, every second one shifted, with dots and rings between them. */
function doodles(colour) {
  // Order, places and turns all come from this one sequence. The seed is the same at every call,
  // so the night and the day picture have the same pattern in other colours.
  const roll = dice(23);
  const marks = [];
  // Shapes still to come in this round. The grid has 14 × 6 = 84 places, which is six full rounds
  // of the 14 shapes.
  let left = [];
  for (let row = 0; row < 14; row++) {
    for (let column = 0; column < 6; column++) {
      // All shapes come up before one returns, so that no two neighbours are the same.
      if (!left.length) left = DOODLES.map((shape) => [roll(), shape]).sort(([a], [b]) => a - b);
      // Each shape was sorted by a number rolled for it, so taking them from the end is drawing
      // from a shuffled pile.
      const [, shape] = left.pop();
      // Columns are 210 apart and odd rows shift by half of that. The last place of an odd row is
      // 5 × 210 + 105 - 20 = 1135 before its roll, beyond the right edge, so the pattern runs off
      // the picture instead of stopping short of it.
      const x = Math.round(column * 210 + (row % 2 ? 105 : 0) - 20 + roll(-14, 14));
      const y = Math.round(row * 178 + 40 + roll(-14, 14));
      marks.push(
        `<path transform="translate(${x} ${y}) rotate(${Math.round(roll(-22, 22))})" d="${shape}"/>`,
      );
      // 104 is about half a column, which puts the mark midway between two shapes. Its height
      // follows the rolled `y` of its own shape, give or take 24.
      marks.push(`<circle cx="${x + 104}" cy="${y + Math.round(roll(-24, 24))}" r="${column % 2 ? 5 : 9}"/>`);
    }
  }
  // This stroke is set further in than the `stroke="none"` around every wallpaper, and therefore
  // wins. With no fill, the circles become rings.
  return `<g fill="none" stroke="${colour}" stroke-width="5.5">${marks.join("")}</g>`;
}

/**
 * Scatters white dots from the top down to `bottom`. Size also decides how bright a star is, so
 * small ones seem further away: at the usual 0.9, a radius of 3.6 gives an opacity of 0.90 and a
 * radius of 1.8 gives 0.45.
 */
function stars(count, bottom, seed, brightest = 0.9) {
  const roll = dice(seed);
  return Array.from({ length: count }, () => {
    const size = roll(1, 3.6);
    return `<circle cx="${Math.round(roll(0, WIDTH))}" cy="${Math.round(roll(0, bottom))}" r="${size.toFixed(1)}" fill="#FFF" opacity="${((size / 3.6) * brightest).toFixed(2)}"/>`;
  }).join("");
}

/** Clouds out of noise; `tint` turns its strength into colour and cover. */
const clouds = (id, scale, seed, tint) =>
  `<filter id="${id}" x="0" y="0" width="1" height="1" color-interpolation-filters="sRGB"><feTurbulence type="fractalNoise" baseFrequency="${scale}" numOctaves="5" seed="${seed}"/><feColorMatrix values="${tint}"/></filter>`;

/**
 * The filter's area reaches half the shape's size beyond it on each side; with the narrower
 * standard area, a wide blur could end in a hard edge.
 */
const blur = (id, amount) =>
  `<filter id="${id}" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="${amount}"/></filter>`;

/**
 * One row of houses, wall to wall across the picture. Walls go down to the bottom edge, so rows
 * have to be painted from the furthest to the nearest, each hiding the lower part of the one
 * before.
 */
function houses(base, tallest, colour, lit, seed) {
  // Walls and windows share these dice. A taller row has more places for windows and so uses more
  // rolls, which also changes the width and height of the houses after it.
  const roll = dice(seed);
  const walls = [];
  const windows = [];
  // Starts left of the picture and goes on until a house passes the right edge, so neither side
  // shows a gap.
  for (let x = -20; x < WIDTH; ) {
    const width = Math.round(roll(84, 150));
    // With a base of 1300 and a tallest of 460, roofs lie between 1300 - 460 = 840 and 1300 - 161
    // = 1139.
    const top = Math.round(base - roll(0.35, 1) * tallest);
    // The two round corners take 8 units each, which is why the flat roof is 16 shorter than the
    // house.
    walls.push(`M${x} ${HEIGHT}V${top + 8}q0-8 8-8h${width - 16}q8 0 8 8V${HEIGHT}Z`);
    // Windows start 30 below the roof and 18 from the left wall. They are 13 wide and begin more
    // than 24 before the right wall, so at least 11 units stay free there. For the nearest row,
    // with its base at 1900, they reach down to 2400, the picture's bottom.
    for (let row = top + 30; row < base + 500; row += 46)
      for (let column = x + 18; column < x + width - 24; column += 32)
        if (roll() < 0.32) windows.push(`M${column} ${row}h13v19h-13Z`);
    x += width;
  }
  return `<path fill="${colour}" d="${walls.join("")}"/><path fill="${lit}" d="${windows.join("")}"/>`;
}

/** A fox and a bird from behind, looking at the sky. */
const WATCHERS = `<path transform="translate(0 -40) scale(.8)" d="${DOODLES[0].split("ZM")[0]}Z"/><path d="M-22-20H22C40 10 44 50 40 70H-40C-44 50-40 10-22-20ZM30 60C70 70 92 40 80 6C76 36 56 40 34 44Z"/><path d="M118 20C116 6 126 4 128 12C134 4 142 10 138 18C154 24 160 40 158 56C156 68 150 74 128 74C106 74 100 68 98 56C96 40 104 24 118 20Z"/>`;

/**
 * Ids need to be unique only within one picture, which is why each can have its own `sky`. Where a
 * noise filter is used, the full-size path only gives it an area; the noise replaces the path's
 * own colour. The last five numbers of a tint make the cover: with 1.6 and -0.62, noise of 0.6
 * gives 0.34, and anything under about 0.39 is clear. Two frequencies far apart stretch the noise,
 * so the aurora's 0.014 across and 0.0004 down become upright rays.
 */
const pictures = {
  "doodles-night": [fill("url(#sky)") + doodles("#212B4D"), fade("sky", "#0B1020", "#0E1328", "#120F2C")],
  "doodles-day": [fill("url(#sky)") + doodles("#C3BCEA"), fade("sky", "#DCD8F8", "#D4E0F7", "#E8D9F1")],
  aurora: [
    fill("url(#sky)") +
      stars(150, 1500, 4) +
      `<g filter="url(#soft)"><path fill="url(#green)" d="M-100 1180C120 900 300 1080 480 860C640 660 820 820 1180 500V-200C900 160 640 60 460 320C300 560 100 420-100 700Z"/><path fill="url(#violet)" d="M-100 1500C200 1300 420 1420 640 1180C820 980 960 1120 1180 900V300C960 620 800 520 600 800C420 1040 160 900-100 1160Z"/></g>` +
      `<g mask="url(#lights)"><path filter="url(#rays)" d="M0 0H1080V2400H0Z"/></g>` +
      `<path fill="#143458" d="M0 1870L150 1720Q170 1700 190 1716L330 1840L530 1624Q560 1594 590 1624L800 1850L910 1752Q930 1734 950 1750L1080 1850V2400H0Z"/><path fill="#081226" d="M0 2050C300 1950 700 2070 1080 1970V2400H0Z"/><g fill="#081226" transform="translate(730 1944)">${WATCHERS}</g>`,
    fade("sky", "#081027", "#0D2148", "#16406B", "#0A1430") +
      '<linearGradient id="green" x2="0" y2="1"><stop stop-color="#7C6CFF" stop-opacity="0"/><stop offset=".5" stop-color="#22D3EE" stop-opacity=".45"/><stop offset="1" stop-color="#3DF0A8" stop-opacity=".75"/></linearGradient>' +
      '<linearGradient id="violet" x2="0" y2="1"><stop stop-color="#C471ED" stop-opacity="0"/><stop offset=".6" stop-color="#8B6CFF" stop-opacity=".5"/><stop offset="1" stop-color="#22D3EE" stop-opacity=".6"/></linearGradient>' +
      blur("soft", 46) +
      '<mask id="lights"><g filter="url(#soft)" fill="#FFF"><path d="M-100 1120C120 860 300 1040 480 820C640 620 820 780 1180 460V60C900 380 640 240 460 500C300 740 100 640-100 900Z"/></g></mask>' +
      clouds("rays", "0.014 0.0004", 7, "0 0 0 0 0.55 0 0 0 0 1 0 0 0 0 0.86 1.6 0 0 0 -0.62"),
  ],
  nebula: [
    fill("url(#sky)") +
      '<path filter="url(#violet)" d="M0 0H1080V2400H0Z"/><path filter="url(#rose)" d="M0 0H1080V2400H0Z"/>' +
      stars(70, HEIGHT, 9, 0.8),
    fade("sky", "#0C0F24", "#17123C", "#0D1026") +
      clouds("violet", "0.0017 0.0015", 12, "0 0 0 0 0.36 0 0 0 0 0.25 0 0 0 0 0.86 1.9 0 0 0 -0.72") +
      clouds("rose", "0.0021 0.0019", 31, "0 0 0 0 0.70 0 0 0 0 0.30 0 0 0 0 0.68 0 1.7 0 0 -0.82"),
  ],
  orbits: [
    fill("url(#sky)") +
      stars(60, HEIGHT, 2, 0.5) +
      `<g fill="none" stroke="#8B7BFF" stroke-width="3" transform="rotate(-22 540 1200)">${[210, 380, 570, 790, 1040, 1330].map((r, i) => `<ellipse cx="540" cy="1200" rx="${r}" ry="${Math.round(r * 0.86)}" opacity="${0.34 - i * 0.03}"/>`).join("")}</g>` +
      `<circle cx="540" cy="1200" r="150" fill="url(#halo)"/><circle cx="540" cy="1200" r="46" fill="#5B48C8"/>` +
      [
        [722, 1094, 20, "#2C7FA0"],
        [200, 1370, 28, "#8A4A7C"],
        [906, 800, 36, "#4B3DB0"],
        [330, 560, 24, "#8C6C3A"],
        [880, 1830, 44, "#2E6F96"],
        [150, 1980, 22, "#5D48C9"],
      ]
        .map(
          ([x, y, r, colour]) =>
            `<circle cx="${x}" cy="${y}" r="${r}" fill="${colour}"/><path fill="#070A18" opacity=".35" d="M${x + r * 0.3} ${y - r * 0.95}A${r} ${r} 0 0 1 ${x - r * 0.6} ${y + r * 0.8}A${r * 1.2} ${r * 1.2} 0 0 0 ${x + r * 0.3} ${y - r * 0.95}Z"/>`,
        )
        .join("") +
      `<ellipse cx="880" cy="1830" rx="76" ry="17" fill="none" stroke="#8FB8CF" stroke-width="5" opacity=".6" transform="rotate(-18 880 1830)"/>`,
    fade("sky", "#0A0E1A", "#11122C", "#0A0E1A") +
      '<radialGradient id="halo"><stop stop-color="#7C6CFF" stop-opacity=".5"/><stop offset="1" stop-color="#7C6CFF" stop-opacity="0"/></radialGradient>',
  ],
  city: [
    fill("url(#sky)") +
      stars(110, 1000, 6, 0.8) +
      '<circle cx="800" cy="520" r="190" fill="#FFE3B8" opacity=".12"/><circle cx="800" cy="520" r="104" fill="#FFE3B8"/>' +
      houses(1300, 460, "#4A34A8", "#C98FC0", 3) +
      houses(1560, 460, "#33217F", "#FFC58A", 14) +
      houses(1900, 460, "#1F1257", "#FFD98A", 8),
    fade("sky", "#140E3D", "#33208A", "#8446C4", "#F07FA6"),
  ],
  haze: [
    fill("url(#sky)") +
      '<circle cx="700" cy="760" r="230" fill="#FFF" opacity=".4"/><circle cx="700" cy="760" r="130" fill="#FFF6E4"/>' +
      [
        ["#D9D3F6", "M0 1130C160 1010 300 1090 460 1000C640 900 820 1070 1080 960"],
        ["#C9CBF3", "M0 1290C220 1180 400 1300 620 1200C800 1120 940 1220 1080 1170"],
        ["#BBC8F0", "M0 1480C180 1400 420 1500 640 1410C840 1330 960 1430 1080 1390"],
        ["#AEC8EA", "M0 1700C260 1590 460 1720 700 1630C880 1570 980 1640 1080 1610"],
        ["#A3CBE0", "M0 1950C240 1850 520 1980 760 1880C920 1820 1000 1880 1080 1860"],
      ]
        .map(
          ([colour, d], i) =>
            `<path fill="${colour}" d="${d}V2400H0Z"/><path fill="url(#mist)" transform="translate(0 ${[960, 1150, 1360, 1590, 1840][i]})" d="M0 150H1080V600H0Z"/>`,
        )
        .join(""),
    fade("sky", "#DDE6FF", "#F3E6FA", "#FFE9DF", "#FFF3E6") +
      '<linearGradient id="mist" x2="0" y2="1"><stop stop-color="#FFF" stop-opacity="0"/><stop offset="1" stop-color="#FFF" stop-opacity=".5"/></linearGradient>',
  ],
  paper: [
    fill("#F7F0E4") +
      '<path filter="url(#fibres)" d="M0 0H1080V2400H0Z"/><path filter="url(#stains)" d="M0 0H1080V2400H0Z"/>',
    clouds("fibres", "0.03 0.05", 3, "0 0 0 0 0.62 0 0 0 0 0.50 0 0 0 0 0.36 0.2 0 0 0 -0.07") +
      clouds("stains", "0.0022 0.0018", 8, "0 0 0 0 1 0 0 0 0 0.98 0 0 0 0 0.94 1.6 0 0 0 -0.5"),
  ],
};

/**
 * The kit draws an ink line around everything unless told otherwise; the group with
 * `stroke="none"` takes it away for shapes that name no stroke themselves.
 */
export const wallpapers = Object.fromEntries(
  Object.entries(pictures).map(([id, [content, definitions]]) => [
    id,
    () => drawing(WIDTH, HEIGHT, `<g stroke="none">${content}</g>`, definitions),
  ]),
);
