/*
 * Builds 512 by 512 pictures as SVG text by joining strings from the art kit. An entry of the
 * drawings table returns the inside of one picture, and the export at the end wraps it when its
 * function is called. Later strings paint over earlier ones, so the order of a sum is its depth.
 * Apart from the ring, the gradients are measured in the coordinates of the shape that names them,
 * so a shape shifted inside its group also changes colour.
 */
import { AMBER, CREAM, CYAN, INK, PINK, ROSE, VIOLET } from "./kit/colours.mjs";
import { bothArms, fox, head, paw } from "./kit/fox.mjs";
import { bearHead, bird } from "./kit/friends.mjs";
import { clock, coin, confetti, heart, line, mug, partyHat, plane, sleepLetter, star } from "./kit/props.mjs";
import { at, clipped, drawing, mirrored, RIM, small } from "./kit/svg.mjs";

/**
 * Without a stroke in `more` the rectangle inherits the outline of the group around it. `more`
 * lands inside the tag, so it must not repeat an attribute written here, or the markup is no
 * longer well formed.
 */
const box = (x, y, width, height, radius, fill, more = "") =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}" ${more}/>`;
/**
 * Half the height as radius makes the ends half circles: 8 for the default 16, 23 for the 46 of a
 * poll row.
 */
const bar = (x, y, width, colour, height = 16) =>
  box(x, y, width, height, height / 2, colour, 'stroke="none"');

/** A soft planet with its orbit behind every motif; clear enough on white, night and violet. */
const orbit = (moon = AMBER, colour = VIOLET) =>
  `<g stroke="none"><circle cx="256" cy="256" r="184" fill="${colour}" opacity=".16"/></g>` +
  `<g transform="rotate(-24 256 256)"><ellipse cx="256" cy="256" rx="222" ry="92" fill="none" stroke="${colour}" stroke-width="6" opacity=".45"/></g>` +
  `<circle cx="458" cy="166" r="13" fill="${moon}" stroke-width="7"/>`;

/**
 * The path has its tail at the lower left. The scale is `-tail`, so -1 leaves it there and 1
 * mirrors the bubble, moving the tip from x -112 to 112.
 */
const bubble = (fill, tail = -1) =>
  `<path fill="${fill}" transform="scale(${-tail} 1)" d="M-80-92H80C112-92 132-72 132-40V30C132 62 112 82 80 82H-40C-60 106-86 116-112 112C-100 104-94 92-96 80C-118 74-132 56-132 30V-40C-132-72-112-92-80-92Z"/>`;

/**
 * The tip lies 104 below the origin and the round part is centred 20 above it, so a face belongs
 * near y -20.
 */
const pin = (colour, face) =>
  `<path fill="${colour}" d="M0 104C-20 68-78 40-78-20C-78-64-44-98 0-98C44-98 78-64 78-20C78 40 20 68 0 104Z"/>${face}`;

/**
 * A paw without an arm. From the bend at 0,0 to the wrist at 0,1 the direction is 90 + 90 = 180
 * degrees, so the paw, drawn pointing up, hangs down.
 */
const hand = (x, y, turn = 0, scale = 1.1) => at([x, y], paw({ bend: [0, 0], to: [0, 1], scale }), { turn });

const tick = (x, y, colour = "#1FA971") =>
  line(`M${x - 12} ${y}L${x - 3} ${y + 10}L${x + 13} ${y - 10}`, 9, colour);

/**
 * The keys become the ids of the export. The values are functions, so loading the module builds
 * none of the pictures.
 */
const drawings = {
  // The two bubbles overlap, and the fox's comes second to lie in front.
  chats: () =>
    orbit() +
    at([330, 332], bubble("#BFF3FB", 1), { scale: 0.98 }) +
    small([330, 318], bird({ feet: false, look: "happy", beak: "open" }), 0.68) +
    at([186, 196], bubble("#FFF")) +
    small([186, 182], head({ mouth: "open" }), 0.72, { turn: -4 }),
  // The dashes are added by rewriting the end of the tag. A string pattern replaces the first
  // match alone, which is enough because `line` returns a single path. The pins' tips land on the
  // sheet, at y 226 + 104 = 330 and 196 + 104 = 300.
  map: () =>
    orbit(PINK) +
    at(
      [256, 300],
      `<path fill="#A9EBCB" d="M-190-70L-64-100V76L-190 106Z"/><path fill="#DDF7E8" d="M-64-100L64-70V106L-64 76Z"/><path fill="#A9EBCB" d="M64-70L190-100V76L64 106Z"/>` +
        `<path fill="#7FDDF2" stroke="none" d="M-185 60C-150 20-110 60-68 30V70L-185 100ZM68-40C110-50 130-20 185-50V-94L68-66Z"/>` +
        line("M-124 40C-70 80-30 0 20 40C60 70 90 40 124 20", 8, PINK).replace(
          "/>",
          ' stroke-dasharray="2 20"/>',
        ),
    ) +
    at([148, 226], pin("#FFF", small([0, -24], head({ mouth: "open" }), 0.5))) +
    at([356, 196], pin(PINK, small([0, -20], bird({ feet: false, look: "happy" }), 0.5))),
  // The screen is inset by 18 on all sides: 208 - 36 = 172 wide, 372 - 36 = 336 high. The waves
  // stand outside the turned group, so they do not tilt with the phone.
  calls: () =>
    orbit() +
    at(
      [256, 256],
      box(-104, -186, 208, 372, 40, INK) +
        box(-86, -168, 172, 336, 26, "url(#call)", 'stroke="none"') +
        small([0, -40], bearHead({ mouth: "open", look: "happy" }), 0.62) +
        `<circle cx="-44" cy="112" r="30" fill="${PINK}"/><circle cx="44" cy="112" r="30" fill="#3DD68C"/>` +
        line("M-54 102L-34 122M-34 102L-54 122", 8, "#FFF") +
        line("M32 112L41 122L57 102", 8, "#FFF"),
      { turn: 8 },
    ) +
    line(
      "M92 190C78 220 76 256 86 288M54 170C34 214 32 264 46 310M424 236C434 268 430 304 418 332M466 214C480 262 476 314 458 352",
      10,
      CYAN,
    ),
  // As `held`, the lock lies over the body and under the paws, which therefore grip it. The
  // shackle is stroked twice, 40 in ink and then 22 in a pale colour, leaving an outline of 9; the
  // lock's body follows to cover the open ends.
  private: () =>
    orbit(CYAN) +
    at(
      [256, 312],
      fox(
        { eyes: "happy" },
        {
          turn: -4,
          arms: bothArms({ from: [60, 44], bend: [140, 50], to: [108, 112], turn: -20 }),
          held: at(
            [0, 26],
            line("M-50 24V4C-50-48 50-48 50 4V24", 40) +
              line("M-50 24V4C-50-48 50-48 50 4V24", 22, "#C9D6FF") +
              box(-92, 14, 184, 156, 34, "url(#sun)") +
              `<path fill="${INK}" stroke="none" d="M0 58C16 58 26 70 26 82C26 94 18 100 14 104L20 132H-20L-14 104C-18 100-26 94-26 82C-26 70-16 58 0 58Z"/>` +
              line("M-70 60V48C-70 40-64 34-56 34", 8, "#FFF"),
            { scale: 0.84 },
          ),
        },
      ),
      { scale: 0.92 },
    ),
  // A row of the list is x, y, size and colour. The box starts at minus half its size, so x and y
  // are its centre and the turn of 23 degrees per index spins it in place. Pieces further from the
  // torn edge are smaller.
  disappearing: () =>
    orbit(PINK) +
    at(
      [224, 250],
      clipped("M-200-200H70L40-120L90-70L40-20L84 40L44 100L60 200H-200Z", "") +
        `<path fill="#FFF" d="M60-104H-90C-128-104-150-80-150-44V36C-150 74-128 96-96 98C-96 116-104 130-120 140C-88 142-60 126-44 98H50L84 60L52 20L92-20L54-62Z"/>`,
    ) +
    bar(112, 190, 130, VIOLET) +
    bar(112, 230, 170, "#C9BEFF") +
    bar(112, 270, 110, "#C9BEFF") +
    [
      [344, 170, 34, VIOLET],
      [342, 236, 28, PINK],
      [336, 304, 32, CYAN],
      [394, 204, 26, CYAN],
      [390, 272, 24, AMBER],
      [400, 138, 20, PINK],
      [436, 240, 18, VIOLET],
      [432, 312, 16, CYAN],
    ]
      .map(([x, y, size, colour], i) =>
        at([x, y], box(-size / 2, -size / 2, size, size, size / 4, colour, 'stroke-width="7"'), {
          turn: i * 23,
        }),
      )
      .join("") +
    at([356, 384], clock, { scale: 0.72 }),
  // The sky and the faces are cut by the same window, and the frame is stroked after both to cover
  // the cut edge. The window's path stands here four times, and the copies have to change
  // together.
  moments: () =>
    `<circle cx="256" cy="256" r="196" fill="none" stroke="url(#ring)" stroke-width="22"/>` +
    at([256, 256], box(-122, -146, 244, 292, 16, "#D9D2FF"), { turn: 12 }) +
    at(
      [256, 256],
      box(-126, -150, 252, 300, 16, "#FFF") +
        clipped(
          "M-104-128H104V84H-104Z",
          `<path fill="url(#dusk)" d="M-104-128H104V84H-104Z"/><circle cx="64" cy="-84" r="24" fill="${AMBER}"/>`,
        ) +
        clipped(
          "M-104-128H104V84H-104Z",
          `<g stroke="${INK}">${small([-34, 18], head({ eyes: "wink", mouth: "open" }), 0.56, { turn: -8 })}${small([66, 52], bird({ look: "happy", feet: false }), 0.42, { turn: 8 })}</g>`,
        ) +
        `<path fill="none" stroke-width="7" d="M-104-128H104V84H-104Z"/>` +
        heart([0, 116], 0.6),
      { turn: -6 },
    ),
  // The scene is laid out for the full 512 and then shrunk: 512 × 0.9375 = 480, and the shift of
  // 16 leaves an equal margin on all sides.
  meetups: () =>
    at(
      [16, 16],
      orbit(CYAN) +
        small([150, 300], bearHead({ look: "happy", mouth: "open" }), 0.86, { turn: -8 }) +
        small([352, 288], head({ eyes: "happy", mouth: "open" }), 0.82, { turn: 8 }) +
        small([248, 386], bird({ wings: 40, beak: "open" }), 0.6) +
        at([250, 118], pin(PINK, `<circle cy="-20" r="34" fill="#FFF"/>`), { scale: 0.84 }),
      { scale: 0.9375 },
    ),
  // A row is y, filled width, colour and track colour. Track and fill start at the same left end,
  // so 150 of 260 fills about 58 percent. The tick is placed by hand on the row at y -72.
  polls: () =>
    orbit(PINK) +
    at(
      [256, 296],
      box(-164, -110, 328, 268, 36, "#FFF") +
        [
          [-72, 246, VIOLET, "#E4DEFF"],
          [4, 150, CYAN, "#D3F6FB"],
          [80, 86, PINK, "#FFE0E7"],
        ]
          .map(([y, width, colour, pale]) => bar(-130, y, 260, pale, 46) + bar(-130, y, width, colour, 46))
          .join("") +
        line("M-110-50L-101-40L-84-60", 9, "#FFF"),
    ) +
    small([330, 124], bird({ look: "happy", wings: 30 }), 0.56) +
    star([126, 140], 0.9),
  // The envelope would cover the bird's feet, so they are left out there. The mirrored toes
  // replace them after the envelope, where they seem to hold its upper edge at y -92.
  invites: () =>
    orbit(PINK, CYAN) +
    small([256, 172], bird({ wings: 64, beak: "open", feet: false }), 0.98) +
    at(
      [256, 350],
      box(-146, -92, 292, 190, 26, CREAM) +
        line("M-140 88L-40 6M140 88L40 6", 8) +
        `<path fill="#FFF" d="M-136-84Q-124-92-110-92H110Q124-92 136-84L22 18Q0 36-22 18Z"/>` +
        heart([0, 16], 1.15) +
        mirrored(
          `<path fill="#FF8E53" stroke-width="7" d="M30-104C30-112 42-112 42-104C42-112 54-112 54-104C54-112 66-112 66-104V-84C66-74 30-74 30-84Z"/>`,
        ),
      { turn: -5 },
    ),
  // The rim filter goes with the extra that the export adds for the id `stickers`, so renaming
  // this entry means changing that test too. The curled corner is painted last, over the cut in
  // the sheet.
  stickers: () =>
    orbit() +
    at(
      [256, 262],
      `<path fill="#E4DEFF" d="M-130-174H130Q160-174 160-144V84L80 174H-130Q-160 174-160 144V-144Q-160-174-130-174Z"/>` +
        `<g filter="url(#rim)">${[
          small([-56, -72], head({ eyes: "hearts", mouth: "open" }), 0.5),
          small([86, -92], bird({ look: "happy" }), 0.42),
          heart([-92, 76], 1.3, -10),
          small([6, 86], mug, 0.66),
          star([104, 22], 1),
        ].join("")}</g>` +
        `<path fill="#FFF" d="M160 84L80 174C90 146 88 120 78 98C108 102 140 98 160 84Z"/>`,
      { turn: -6 },
    ),
  // The handle goes first so that the case hides its ends, which reach y -96, 8 below the case's
  // top. The case runs from -104 to 114, the exact range of its gradient.
  plans: () =>
    orbit(PINK) +
    at(
      [256, 330],
      line("M-48-96V-130Q-48-146-32-146H32Q48-146 48-130V-96", 36) +
        line("M-48-96V-130Q-48-146-32-146H32Q48-146 48-130V-96", 18, "#FFB84D") +
        box(-160, -104, 320, 218, 38, "url(#case)") +
        `<path fill="${AMBER}" d="M-112-104H-76V114H-112ZM76-104H112V114H76Z"/>` +
        star([0, -30], 0.9, "#FFF") +
        heart([-26, 54], 0.75, -14, CYAN) +
        line("M-130 114V126M130 114V126", 20),
    ) +
    small([346, 166], bird({ look: "happy", wings: 20 }), 0.52) +
    small([150, 116], plane.far + plane.near, 0.5, { turn: -18 }) +
    line("M44 214C24 186 26 166 44 152", 7, VIOLET).replace("/>", ' stroke-dasharray="2 16"/>'),
  // Coins are stacked from the bottom up. A coin reaches 34 below its point, so the one at 376
  // ends at 410, the point of the one beneath; in the opposite order the lower faces would hide
  // the upper rims.
  expenses: () =>
    orbit(CYAN) +
    small([300, 150], bearHead({ look: "happy" }), 0.74) +
    at(
      [286, 306],
      `<path fill="#FFF" d="M-110-120H110V120L82 100L55 120L28 100L0 120L-28 100L-55 120L-82 100L-110 120Z"/>` +
        bar(-78, -84, 84, VIOLET) +
        bar(-78, -46, 100, "#C9BEFF") +
        bar(48, -46, 32, "#C9BEFF") +
        bar(-78, -10, 70, "#C9BEFF") +
        bar(40, -10, 40, "#C9BEFF") +
        line("M-78 26H78", 6, INK) +
        bar(14, 46, 66, PINK, 22),
      { turn: 5 },
    ) +
    coin([126, 410]) +
    coin([122, 376]) +
    coin([128, 342]) +
    coin([208, 424]) +
    coin([204, 392]),
  // The first two rows are done, the third is open. Box and bar are offset by half their heights,
  // 22 and 9, to share the row's centre, and the list of widths needs one entry per row.
  checklist: () =>
    orbit(PINK) +
    at(
      [236, 268],
      box(-140, -160, 280, 344, 34, "url(#wood)") +
        box(-112, -126, 224, 282, 14, "#FFF") +
        box(-58, -186, 116, 62, 20, "#C9D6FF") +
        [-64, 12, 88]
          .map(
            (y, i) =>
              box(-86, y - 22, 44, 44, 12, i < 2 ? "#CFF5E2" : "#FFF", 'stroke-width="7"') +
              (i < 2 ? tick(-64, y) : "") +
              bar(-22, y - 9, [104, 76, 96][i], i < 2 ? "#C9BEFF" : VIOLET, 18),
          )
          .join(""),
      { turn: -5 },
    ) +
    at(
      [292, 384],
      `<path fill="${AMBER}" d="M-14-70H14V40L0 72L-14 40Z"/><path fill="${PINK}" d="M-14-86H14V-62H-14Z"/><path fill="${INK}" stroke="none" d="M-5 60H5L0 72Z"/>`,
      { turn: 52 },
    ) +
    small([392, 362], bird({ look: "open" }), 0.66),
  // The sheets lie between the back and the front cover. The front has its own transform because
  // its gradient runs from -170 to 110: drawn at -84 to 100 and moved by 330 it gets the blend,
  // while drawn directly at 246 to 430 it would be one flat colour.
  files: () =>
    orbit(CYAN) +
    `<path fill="#5B3CE0" d="M96 200Q96 172 124 172H204L236 204H388Q416 204 416 232V400H96Z"/>` +
    at(
      [200, 206],
      box(-76, -96, 152, 200, 14, "#FFF") +
        bar(-50, -64, 70, VIOLET) +
        bar(-50, -32, 100, "#C9BEFF") +
        bar(-50, 0, 100, "#C9BEFF"),
      { turn: -9 },
    ) +
    at(
      [324, 200],
      box(-84, -84, 168, 150, 14, "#FFF") +
        clipped(
          "M-66-66H66V40H-66Z",
          `<path fill="#BFF3FB" d="M-66-66H66V40H-66Z"/><circle cx="34" cy="-36" r="16" fill="${AMBER}"/><path fill="#3DD68C" d="M-80 50L-24-24L16 24L36 4L90 60Z"/>`,
        ),
      { turn: 9 },
    ) +
    `<path fill="url(#fur)" transform="translate(0 330)" d="M72-62Q70-84 94-84H418Q442-84 440-62L422 76Q418 100 394 100H118Q94 100 90 76Z"/>` +
    star([256, 338], 1.2),
  // Shrunk to 480 inside a margin of 16. The hat follows the head, and the cake follows both, so
  // the flames, which reach up to 382 - 130 = 252, stand before the chin.
  birthday: () =>
    at(
      [16, 16],
      orbit() +
        small([256, 176], head({ eyes: "happy", mouth: "open" }), 0.8) +
        at([258, 104], partyHat, { scale: 0.64, turn: 4 }) +
        at(
          [256, 382],
          `<ellipse cy="84" rx="182" ry="26" fill="#C9D6FF"/>` +
            `<path fill="${ROSE}" d="M-140-28H140V62Q140 84 116 84H-116Q-140 84-140 62Z"/>` +
            `<path fill="#FFF" d="M-140-28Q-140-52-116-52H116Q140-52 140-28V0C140 24 106 24 104 4C100 34 62 34 58 8C54 28 22 28 18 6C12 40-30 40-34 8C-40 24-68 24-72 6C-78 28-140 28-140-4Z"/>` +
            [-70, 0, 70]
              .map(
                (x, i) =>
                  `<path fill="${[CYAN, AMBER, VIOLET][i]}" d="M${x - 9}-92H${x + 9}V-46H${x - 9}Z"/><path fill="#FFB84D" stroke-width="7" d="M${x}-130C${x + 16}-112 ${x + 12}-98 ${x}-98C${x - 12}-98 ${x - 16}-112 ${x}-130Z"/>`,
              )
              .join("") +
            `<g stroke="none">${[
              [-104, 56, CYAN],
              [-50, 48, AMBER],
              [4, 60, VIOLET],
              [58, 50, CYAN],
              [108, 58, AMBER],
            ]
              .map(([x, y, c]) => `<circle cx="${x}" cy="${y}" r="9" fill="${c}"/>`)
              .join("")}</g>`,
        ) +
        confetti([
          [60, 150],
          [96, 84],
          [424, 90],
          [456, 160],
          [50, 250],
          [462, 262],
        ]),
      { scale: 0.9375 },
    ),
  // The bird stands on the clock: its feet are at 118 + 118 × 0.58 ≈ 186, the dial's top at 308 -
  // 92 × 1.36 ≈ 183. Resizing one means moving the other.
  reminders: () =>
    orbit(PINK) +
    small([256, 308], clock, 1.36) +
    small([256, 118], bird({ look: "happy", wings: 30, beak: "open" }), 0.58) +
    line("M92 176C76 198 68 224 68 250M420 176C436 198 444 224 444 250", 10, CYAN),
  // The columns end at 380 or 376, hidden by the gift box, whose lid starts at 370 - 74 = 296, so
  // their lower ends need not line up. The star is centred on the tallest, 338 + 48 / 2 = 362.
  wrapped: () =>
    orbit(PINK) +
    [
      [146, 250, 130, CYAN],
      [210, 196, 184, AMBER],
      [274, 226, 150, PINK],
      [338, 150, 230, "#3DD68C"],
    ]
      .map(([x, y, height, colour]) => box(x, y, 48, height, 14, colour))
      .join("") +
    at(
      [266, 370],
      box(-150, -52, 300, 150, 24, "url(#wood)") +
        `<path fill="${AMBER}" d="M-26-52H26V98H-26Z"/>` +
        box(-168, -74, 336, 56, 18, "url(#fur)") +
        `<path fill="${AMBER}" d="M-26-74H26V-18H-26Z"/>` +
        mirrored(`<path fill="${AMBER}" d="M0-46C20-92 74-92 78-62C80-36 36-34 0-46Z"/>`) +
        `<circle cy="-48" r="17" fill="#FFB84D"/>`,
    ) +
    star([362, 92], 1.2) +
    star([176, 170], 0.8, CYAN) +
    confetti([
      [92, 190],
      [118, 116],
      [250, 116],
      [420, 210],
      [440, 130],
      [76, 262],
    ]),
  // Cells are numbered column + row × 4, from 0 to 11, though `flatMap` lists them column by
  // column. Day 6 is column 2 in row 1, so the violet cell is centred at 28,36.
  scheduled: () =>
    orbit(PINK) +
    at(
      [228, 272],
      box(-150, -134, 300, 296, 36, "#FFF") +
        `<path fill="${PINK}" d="M-150-62V-98Q-150-134-114-134H114Q150-134 150-98V-62Z"/>` +
        line("M-72-160V-112M72-160V-112", 22) +
        line("M-72-158V-114M72-158V-114", 6, "#FFF") +
        [-88, -30, 28, 86]
          .flatMap((x, column) => [-20, 36, 92].map((y, row) => [x, y, column + row * 4]))
          .map(([x, y, day]) =>
            box(x - 20, y - 18, 40, 36, 11, day === 6 ? VIOLET : "#E4DEFF", 'stroke="none"'),
          )
          .join(""),
      { turn: -5 },
    ) +
    small([370, 372], clock, 0.86) +
    small([372, 130], plane.far + plane.near, 0.56, { turn: -24 }) +
    line("M262 186C236 204 206 206 180 190", 8, VIOLET).replace("/>", ' stroke-dasharray="2 18"/>'),
  // The bear sits between the box's back and front, and the hands follow the front to hang over
  // its edge. The front keeps canvas coordinates because its gradient runs from 262 to 436, just
  // the panel's height.
  archive: () =>
    orbit(CYAN) +
    `<path fill="#C77B36" d="M92 262L138 214H374L420 262Z"/>` +
    small([256, 230], bearHead({ look: "closed" }), 0.94, { turn: -5 }) +
    `<path fill="url(#card)" d="M92 262H420V408Q420 436 392 436H120Q92 436 92 408Z"/>` +
    `<path fill="#FFD79A" d="M92 262L48 316Q40 328 54 328H146L184 262ZM420 262L464 316Q472 328 458 328H366L328 262Z"/>` +
    hand(206, 272, 0, 1) +
    hand(306, 272, 0, 1) +
    heart([256, 376], 1.1) +
    small([392, 140], sleepLetter([0, 0], 1), 0.9) +
    sleepLetter([436, 92], 1.1),
  // The lanyard comes first: its ends at y 128 run under the badge, whose top is at 296 - 170 =
  // 126.
  profile: () =>
    orbit() +
    line("M186 44L240 128M326 44L272 128", 34) +
    line("M186 44L240 128M326 44L272 128", 18, CYAN) +
    at(
      [256, 296],
      box(-140, -170, 280, 350, 36, "#FFF") +
        box(-32, -152, 64, 22, 11, INK, 'stroke="none"') +
        clipped(
          "M-104-108H104V64H-104Z",
          `<path fill="url(#dusk)" d="M-104-108H104V64H-104Z"/><g stroke="${INK}">${small([0, 6], head({ mouth: "open" }), 0.62)}</g>`,
        ) +
        `<path fill="none" stroke-width="7" d="M-104-108H104V64H-104Z"/>` +
        bar(-104, 92, 150, VIOLET, 20) +
        bar(-104, 128, 104, "#C9BEFF", 18) +
        star([84, 124], 0.8),
      { turn: 3 },
    ),
};

/**
 * Calling an entry builds its picture anew. `RIM` goes to the stickers alone, as no other entry
 * names the rim filter.
 */
export const illustrations = Object.fromEntries(
  Object.entries(drawings).map(([id, draw]) => [
    id,
    () => drawing(512, 512, draw(), id === "stickers" ? RIM : ""),
  ]),
);
