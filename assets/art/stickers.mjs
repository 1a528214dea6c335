/*
 * Makes each sticker as a function, kept by id, that returns a 512 by 512 SVG as text. A drawing
 * joins strings of markup: a posed fox, mostly placed by one helper, then loose props around it.
 * What comes later in a string is painted over what comes before, so the order of the parts is
 * their depth. The last step puts the white rim around the finished drawing and hands it to the
 * kit, which adds the ink line and the gradients in use.
 */
import { AMBER, INK } from "./kit/colours.mjs";
import { ARMS, body, bothArms, fox, head, paw, scarf, tail } from "./kit/fox.mjs";
import {
  cloud,
  confetti,
  drop,
  glasses,
  heart,
  line,
  moon,
  mug,
  partyHat,
  plane,
  sleepLetter,
  star,
  steam,
} from "./kit/props.mjs";
import { at, drawing, RIM } from "./kit/svg.mjs";

/** Paper closes the small hole between head, body and tail, as it does in a cut sticker. */
const PAPER = '<path fill="#FFF" stroke="none" d="M40-20H130V10L60 70Z"/>';
/**
 * The fox's origin lands at (x, 334), with 256 as the middle of the picture; a smaller x, such as
 * 222, leaves room on the right for an arm or a prop. The paper goes first so that the fox covers
 * it, and a pose with an empty `back` goes without it. What else is in the pose reaches the fox
 * unchanged.
 */
const sitting = (face, { x = 256, ...pose } = {}) =>
  at([x, 334], (pose.back === "" ? "" : PAPER) + fox(face, pose));

const drawings = {
  hi: () =>
    sitting(
      { mouth: "open" },
      {
        x: 222,
        turn: -6,
        arms: [ARMS.onHip, ARMS.waving],
      },
    ) + line("M444 206C456 220 462 236 462 254M470 184C482 202 488 222 488 244"),
  // Arms are given in the fox's own units, from its origin, but the drops stand outside that group
  // and count from the picture's top left corner.
  lol: () =>
    sitting(
      { eyes: "squeezed", mouth: "laugh", ears: [10, 10] },
      { turn: 8, arms: bothArms({ from: [60, 44], bend: [124, 92], to: [52, 100], turn: 10 }) },
    ) +
    drop([62, 170], 1.2, 55) +
    drop([448, 268], 1.3, -65) +
    drop([40, 226], 0.8, 80) +
    drop([466, 210], 0.8, -50),
  love: () =>
    sitting({ eyes: "hearts", mouth: "open", blush: 0.8 }, { arms: ARMS.onCheeks }) +
    heart([58, 92], 1, -18) +
    heart([450, 108], 1.15, 16),
  "thumbs-up": () =>
    sitting(
      { eyes: "wink", mouth: "open" },
      {
        x: 222,
        turn: -6,
        arms: [
          ARMS.onHip,
          { from: [58, 50], bend: [130, 116], to: [190, 70], paw: "thumb", scale: 1.8, turn: -52 },
        ],
      },
    ),
  // The empty `back` also keeps the paper out, see `sitting`.
  clap: () =>
    sitting(
      { eyes: "happy", mouth: "laugh" },
      { back: "", arms: bothArms({ from: [62, 44], bend: [136, 96], to: [44, 92], turn: 44, scale: 1.45 }) },
    ) +
    line("M116 352L86 336M108 392H74M396 352L426 336M404 392H438") +
    star([62, 86], 1) +
    star([450, 86], 1),
  // The outer group shrinks the fox to leave room for the hat, then moves it back: its origin goes
  // from (256, 334) to 256 × 0.93 + 18 ≈ 256 and 334 × 0.93 + 34 ≈ 345. Confetti stays outside,
  // unscaled.
  party: () =>
    at(
      [18, 34],
      sitting(
        { eyes: "happy", mouth: "open" },
        {
          turn: 5,
          arms: ARMS.cheering,
          over: at([0, -88], partyHat, { turn: -4 }),
        },
      ),
      { scale: 0.93 },
    ) +
    confetti([
      [50, 130],
      [92, 62],
      [452, 140],
      [414, 58],
      [36, 216],
      [478, 226],
      [60, 400],
      [450, 430],
    ]),
  "on-my-way": () =>
    at(
      [262, 392],
      plane.far +
        at(
          [-40, -84],
          line("M-40 6C-90-16-110 30-170 4", 44) + line("M-40 6C-90-16-110 30-170 4", 26, AMBER),
        ) +
        at([-20, -70], body({ feet: false }) + scarf, { scale: 0.88 }) +
        at([-16, -186], head({ mouth: "open", ears: [-4, 14] }), { turn: 9, scale: 1.08 }) +
        plane.near,
      { turn: -8, scale: 0.95 },
    ) + line("M30 424H92M56 464H150"),
  cool: () =>
    sitting({ eyes: glasses, mouth: "smirk" }, { turn: -7, arms: ARMS.crossed }) + star([446, 96], 1.1),
  kiss: () =>
    sitting(
      { eyes: "wink", mouth: "kiss", blush: 0.8 },
      {
        x: 212,
        turn: 7,
        arms: [ARMS.onHip, { from: [58, 46], bend: [112, 96], to: [128, 30], scale: 1.35, turn: 30 }],
      },
    ) +
    heart([404, 284], 0.9, 14) +
    heart([448, 206], 1.2, 14),
  // The mug belongs to the pose and moves with `x`; the steam does not. Without turns the mug is
  // at (210 + 206, 334 + 22) = (416, 356), so a new `x` means new places for the steam too.
  coffee: () =>
    sitting(
      { eyes: "happy", mouth: "open" },
      {
        x: 210,
        turn: -6,
        arms: [ARMS.onHip, { from: [60, 46], bend: [120, 100], to: [178, 56], scale: 1.25, turn: 20 }],
        held: at([206, 22], mug, { scale: 1.05, turn: 6 }),
      },
    ) +
    steam(382, 262) +
    steam(424, 258),
  // The three dots follow the cloud, or it would hide them. The last circle is outside their group
  // and so keeps the ink line.
  thinking: () =>
    sitting(
      { eyes: "lookingUp", mouth: "small", brows: "raised" },
      {
        x: 216,
        turn: 5,
        arms: [
          { from: [-62, 46], bend: [-110, 116], to: [62, 100], paw: "none" },
          { from: [62, 50], bend: [170, 110], to: [54, 22], scale: 1.35, turn: 40 },
        ],
      },
    ) +
    cloud([426, 96], 1.15) +
    `<g stroke="none" fill="${INK}"><circle cx="398" cy="98" r="8"/><circle cx="426" cy="98" r="8"/><circle cx="454" cy="98" r="8"/></g><circle cx="392" cy="164" r="10" fill="#FFF"/>`,
  shocked: () =>
    sitting({ eyes: "wide", mouth: "oh", ears: [24, 24], blush: 0 }, { arms: ARMS.onCheeks }) +
    line("M214 60L204 26M256 54V20M298 60L308 26"),
  sad: () =>
    sitting(
      { eyes: "wet", mouth: "wobble", ears: [44, 44], brows: "worried" },
      { turn: 5, arms: bothArms({ from: [62, 44], bend: [130, 96], to: [42, 88], scale: 1.2, turn: 30 }) },
    ) + drop([160, 286], 0.95),
  grumpy: () =>
    sitting({ eyes: "cross", mouth: "pout", ears: [16, 16], blush: 0.9 }, { arms: ARMS.crossed }) +
    cloud([62, 196], 0.68) +
    cloud([450, 196], 0.68),
  sleepy: () =>
    at(
      [256, 346],
      at([130, -40], tail(), { turn: 66, scale: 0.9 }) +
        at([0, 0], moon, { scale: 1.16, turn: -4 }) +
        at([-16, -84], head({ eyes: "closed", mouth: "small", ears: [24, 24] }), { turn: -7 }) +
        at([-96, 18], paw({ bend: [0, 0], to: [0, 1] }), { turn: 14 }) +
        at([76, 12], paw({ bend: [0, 0], to: [0, 1] }), { turn: -18 }),
    ) +
    sleepLetter([390, 112], 0.9) +
    sleepLetter([446, 60], 1.2),
  peek: () =>
    sitting(
      { mouth: "small", blush: 0.9, eyes: "lookingUp" },
      {
        turn: 4,
        arms: [
          { from: [-60, 40], bend: [-150, 30], to: [-86, -66], paw: "broad", scale: 1.1, turn: -16 },
          { from: [60, 40], bend: [150, 40], to: [90, 6], paw: "broad", scale: 1.1, turn: 18 },
        ],
      },
    ),
};

/**
 * The rim's filter has to be passed as a definition, because the kit looks up only gradients by
 * itself. It works on the group as a whole, so props standing apart from the fox get their rim
 * too.
 */
export const stickers = Object.fromEntries(
  Object.entries(drawings).map(([id, draw]) => [
    id,
    () => drawing(512, 512, `<g filter="url(#rim)">${draw()}</g>`, RIM),
  ]),
);
