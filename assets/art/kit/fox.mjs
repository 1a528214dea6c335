/*
 * Draws the fox as SVG text, from single features up to the whole sitting figure, and lends eyes,
 * arms, paws and body to the other animals. A face is chosen by names looked up in tables of ready
 * markup; a pose is a list of arm objects that `arm` and `paw` both read, so that limb and hand
 * meet at the wrist. The tables stand below the functions that use them, so `head` and `paw` must
 * not be called while this module is still loading.
 */
import { AMBER, CREAM, INK, MOUTH, PINK, ROSE } from "./colours.mjs";
import { at, clipped, joined, LINE, mirrored, round } from "./svg.mjs";

/**
 * Serves as silhouette, as a second fill and as clip for the face markings, so a change of shape
 * carries through all three.
 */
const HEAD =
  "M0-104C64-104 110-78 126-32C133-12 148 4 164 20Q174 31 161 36L148 40Q158 50 146 56C141 59 135 60 129 62C104 94 58 108 0 108C-58 108-104 94-129 62C-135 60-141 59-146 56Q-158 50-148 40L-161 36Q-174 31-164 20C-148 4-133-12-126-32C-110-78-64-104 0-104Z";
const TUFT = "M-30-94C-28-110-20-122-6-130Q2-133 4-126C5-121 6-118 8-115Q22-120 26-110C28-104 28-100 28-94Z";
/**
 * An outer rectangle with a rounded shape inside it. Under the even-odd rule the inner shape is a
 * hole, so the shade falls on the rim of the face and leaves the middle clear.
 */
const SHADE =
  "M-200-130H200V140H-200ZM-172-60C-172 60-90 96-8 96C76 96 152 50 152-60C152-160-172-160-172-60Z";
const EAR = "M30-84C42-122 72-156 104-170Q118-175 124-160C136-122 138-74 122-20Z";
const INNER_EAR = "M74-92C80-116 94-134 108-142C114-120 115-92 110-66C100-80 88-88 74-92Z";
const MASK = "M0 38C-8 14-30-4-60-2C-100 2-134 10-190 10V140H190V10C134 10 100 2 60-2C30-4 8 14 0 38Z";
const STAR = "M0-26C3-8 8-3 24 0C8 3 3 8 0 26C-3 8-8 3-24 0C-8-3-3-8 0-26Z";

/** Centred on the face, 330 wide. `ears`: by how many degrees the left and the right one hang. */
export function head({ eyes = "open", mouth = "smile", brows = "", ears = [0, 0], blush = 0.5 }) {
  // Takes the right ear and mirrors it for the left. Each copy turns about its own root, at x -90
  // or 90, and the angle is negated on the left, so a positive number tips either ear outwards.
  const both = (d) =>
    `<g transform="rotate(${-ears[0]} -90 -50) scale(-1 1)"><path d="${d}"/></g>` +
    `<g transform="rotate(${ears[1]} 90 -50)"><path d="${d}"/></g>`;
  // The head is filled again after the inner ears to hide their lower ends. A name found in no
  // table is inserted as it stands, so callers can pass their own markup for mouth, eyes or brows;
  // the empty default for brows adds nothing.
  return (
    joined(`${both(EAR)}<path d="${TUFT}"/><path d="${HEAD}"/>`, "url(#fur)") +
    `<g fill="${ROSE}" stroke="none">${both(INNER_EAR)}</g>` +
    `<path fill="url(#fur)" stroke="none" d="${HEAD}"/>` +
    clipped(
      HEAD,
      `<path fill="${CREAM}" d="${MASK}"/><path fill="#8A2E8E" opacity=".14" fill-rule="evenodd" d="${SHADE}"/>`,
    ) +
    `<path fill="none" stroke="#FFF" stroke-width="8" opacity=".5" d="M-106-42C-98-60-84-74-66-82M-50-88L-46-89"/>` +
    `<path fill="${AMBER}" stroke="none" transform="translate(0 -62)" d="${STAR}"/>` +
    `<g fill="${PINK}" stroke="none" opacity="${blush}">${mirrored('<ellipse cx="102" cy="46" rx="20" ry="12"/>')}</g>` +
    `<path fill="${INK}" stroke="none" d="M-15 34Q0 27 15 34Q18 42 0 51Q-18 42-15 34Z"/>` +
    (MOUTHS[mouth] ?? mouth) +
    (EYES[eyes] ?? eyes) +
    (BROWS[brows] ?? brows)
  );
}

/**
 * Sets no stroke colour, so the line takes that of the group around it.
 */
const line = (d, width = 8) => `<path fill="none" stroke-width="${width}" d="${d}"/>`;
const shine = (x, y, r) => `<circle cx="${x}" cy="${y}" r="${r}" fill="#FFF" stroke="none"/>`;

/**
 * Both highlights keep their side for either eye, the large one at x + 7. That is why open eyes
 * are two calls instead of a mirrored pair, which would light them from opposite sides.
 */
export const eye = (x, y = 12) =>
  `<ellipse cx="${x}" cy="${y}" rx="20" ry="27" fill="${INK}" stroke="none"/>${shine(x + 7, y - 11, 8)}${shine(x - 7, y + 11, 4)}`;
/**
 * The ends lie at y and the middle rises by three quarters of 24, so 18; `lid` bends the other
 * way, by 12.
 */
export const arch = (x, y = 20) =>
  line(`M${x - 23} ${y}C${x - 15} ${y - 24} ${x + 15} ${y - 24} ${x + 23} ${y}`, 11);
export const lid = (x, y = 14) =>
  line(`M${x - 22} ${y}C${x - 12} ${y + 16} ${x + 12} ${y + 16} ${x + 22} ${y}`, 10);
const heart = "M0 30C-34 8-36-22-16-26C-6-28 0-20 0-14C0-20 6-28 16-26C36-22 34 8 0 30Z";

/**
 * Plain strings, built once on loading. In `cross`, a patch in the fur's colour covers the upper
 * part of the eye before the slanted line goes over its edge, so the patch has to match the head's
 * fill.
 */
const EYES = {
  open: eye(-62) + eye(62),
  happy: arch(-62) + arch(62),
  wink: eye(-62) + arch(62),
  squeezed: line("M-86-6L-46 14L-86 32M86-6L46 14L86 32", 11),
  closed: lid(-62) + lid(62),
  hearts: mirrored(
    `<g transform="translate(62 10) scale(1.15)"><path fill="${PINK}" stroke-width="7" d="${heart}"/><path fill="none" stroke="#FFF" stroke-width="5" d="M-18-8C-18-14-15-17-11-17"/></g>`,
  ),
  lookingUp: at([8, -8], eye(-62) + eye(62)),
  wide: mirrored(
    `<circle cx="62" cy="6" r="33" fill="#FFF" stroke-width="8"/><circle cx="60" cy="8" r="9" fill="${INK}" stroke="none"/>`,
  ),
  wet: [-62, 62]
    .map(
      (x) =>
        `<ellipse cx="${x}" cy="14" rx="27" ry="32" fill="${INK}" stroke="none"/>` +
        `<path fill="#8E7BFF" stroke="none" d="M${x - 20} 26C${x - 8} 18 ${x + 8} 18 ${x + 20} 26C${x + 12} 46 ${x - 12} 46 ${x - 20} 26Z"/>` +
        shine(x + 8, 0, 11) +
        shine(x - 11, 12, 5) +
        shine(x + 6, 30, 5),
    )
    .join(""),
  cross: mirrored(
    `<ellipse cx="60" cy="16" rx="19" ry="22" fill="${INK}" stroke="none"/>${shine(66, 10, 6)}` +
      `<path fill="url(#fur)" stroke="none" d="M30 10L90-16V-24H30Z"/>${line("M36 8L86-14", 11)}`,
  ),
};

/**
 * The outline clips the filling and the tongue and is stroked afterwards, over the cut edge. The
 * filling spans x -60 to 60 and y 50 to 140, so a mouth has to fit inside that.
 */
const bowl = (d, tongue) => clipped(d, `<path fill="${MOUTH}" d="M-60 50H60V140H-60Z"/>${tongue}`) + line(d);

const MOUTHS = {
  smile: line("M-24 62C-20 75-4 75 0 62C4 75 20 75 24 62"),
  open: bowl(
    "M-30 62Q0 70 30 62Q30 96 0 96Q-30 96-30 62Z",
    `<ellipse cy="98" rx="20" ry="14" fill="${ROSE}"/>`,
  ),
  laugh: bowl(
    "M-46 58Q0 68 46 58Q48 100 0 101Q-48 100-46 58Z",
    `<ellipse cy="104" rx="30" ry="20" fill="${ROSE}"/>`,
  ),
  oh: `<ellipse cy="78" rx="17" ry="22" fill="${MOUTH}" stroke-width="8"/>`,
  kiss: line("M-6 60C14 58 14 74 0 74C14 74 14 90-6 88"),
  wobble: line("M-26 80C-20 70-14 70-8 78C-3 84 3 84 8 78C14 70 20 70 26 80"),
  pout: line("M-20 82C-12 68 12 68 20 82", 9),
  smirk: line("M-22 70C-4 80 18 76 32 60M26 56L38 62"),
  small: line("M-12 68C-6 75 6 75 12 68"),
};

/**
 * `raised` is drawn out for both sides because its brows differ, while `worried` mirrors one.
 */
const BROWS = {
  raised: line("M-86-30C-78-42-58-46-44-38M46-46C58-58 78-56 88-44", 9),
  worried: mirrored(line("M42-38C54-34 72-26 84-14", 9)),
};

const BODY = "M-46-14C-80 30-92 76-88 112C-84 144-50 152 0 152C50 152 84 144 88 112C92 76 80 30 46-14Z";
const TAIL = "M50 138C120 160 184 122 178 52C176 20 164-2 142-18C144 20 126 48 92 64C64 78 48 102 50 138Z";

/** From the neck down, sitting; its origin is the neck. */
export function body({ feet = true, coat = "url(#coat)" } = {}) {
  const foot = `<ellipse cx="46" cy="144" rx="34" ry="21" fill="${CREAM}"/>${line("M38 146V156M54 146V156", 6)}`;
  // The belly and the shade are clipped to the body. The feet come after that, unclipped, because
  // they reach below its lower edge at 152.
  return (
    joined(`<path d="${BODY}"/>`, coat) +
    clipped(
      BODY,
      `<path fill="${CREAM}" d="M-34-14C-62 40-58 108 0 112C58 108 62 40 34-14Z"/><path fill="${INK}" opacity=".14" d="M-90-20H90V30C50 54-50 54-90 30ZM70 20C84 90 70 130 30 152H100V20Z"/>`,
    ) +
    (feet ? mirrored(foot) : "")
  );
}

export function tail() {
  return (
    joined(`<path d="${TAIL}"/>`, "url(#coat)") +
    clipped(TAIL, `<path fill="${CREAM}" d="M110 46L138 58L152 38L172 52L200 36V-40H110Z"/>`)
  );
}

/**
 * Painted after the arms and before the head, so it covers the tops of the shoulders and the join
 * at the neck.
 */
export const scarf = `<path fill="${AMBER}" d="M-62-10C-40 14 40 14 62-10C74 4 70 20 58 26C30 42-30 42-58 26C-70 20-74 4-62-10Z"/>`;

/** An arm from the shoulder round a bend to the wrist. The line stays open at the shoulder, inside the body. */
export function arm({ from, bend, to, coat = "url(#coat)" }) {
  // The shoulder and the bend must differ, or this is 0 and the division below yields no usable
  // point.
  const length = Math.hypot(from[0] - bend[0], from[1] - bend[1]);
  // A point 30 behind the shoulder, on the line coming from the bend. From 62,42 with the bend at
  // 150,60 the length is about 89.8, which gives roughly 32.6,36.
  const inside = from.map((value, axis) => round(value + ((value - bend[axis]) / length) * 30));
  // The ink stroke is wider by `LINE` on either side and starts at the shoulder. The coat stroke
  // starts further in, so it paints over the body's outline there and arm and body run together.
  return (
    `<path d="M${from}Q${bend} ${to}" fill="none" stroke-width="${36 + LINE * 2}"/>` +
    `<path d="M${inside}L${from}Q${bend} ${to}" fill="none" stroke="${coat}" stroke-width="36"/>`
  );
}

/** The paw at the end of that arm, in its direction unless turned. */
export function paw({ bend, to, paw: kind = "back", turn = 0, scale = 1.15, flip = false }) {
  // The 90 is added because paws are drawn pointing up. For a bend at 150,60 and a wrist at 196,-8
  // the angle is about -56, so the paw leans 34 degrees to the right before `turn` is added.
  const direction = (Math.atan2(to[1] - bend[1], to[0] - bend[0]) * 180) / Math.PI + 90;
  return at(to, PAWS[kind], { turn: direction + turn, scale, flip });
}

/**
 * The whole fox, sitting; its origin is the neck, its height 450. Arms pass behind the face, paws before it, and
 * what is `held` lies between the two.
 */
export function fox(face, { turn = 0, arms = [], back = tail(), held = "", over = "" } = {}) {
  // Shared by the first and the last layer. With different scales the paws would no longer sit on
  // the wrists of their arms.
  const build = { scale: 0.88 };
  // `over` is added inside the head's group, so it tilts and scales with the face. `face` must be
  // an object, since `head` has no default for it.
  return (
    at([0, 0], back + body() + arms.map(arm).join("") + scarf, build) +
    at([0, -112], head(face) + over, { turn, scale: 1.06 }) +
    at([0, 0], held + arms.map(paw).join(""), build)
  );
}

/** The same arm on both sides. */
export const bothArms = (right) => [
  {
    ...right,
    from: [-right.from[0], right.from[1]],
    bend: [-right.bend[0], right.bend[1]],
    to: [-right.to[0], right.to[1]],
    turn: -(right.turn ?? 0),
    flip: true,
  },
  right,
];

/**
 * Later arms lie over earlier ones. In `crossed` the first arm's hand is tucked away, so its paw
 * is `none`, and the second crosses in front with a visible paw.
 */
export const ARMS = {
  onHip: { from: [-62, 44], bend: [-116, 84], to: [-60, 94] },
  waving: { from: [62, 42], bend: [150, 60], to: [196, -8], paw: "palm", scale: 1.4, turn: -10 },
  cheering: bothArms({ from: [60, 42], bend: [140, 60], to: [172, -2], paw: "palm", scale: 1.25 }),
  onCheeks: bothArms({ from: [60, 40], bend: [150, 40], to: [128, -14], scale: 1.3, turn: -14 }),
  crossed: [
    { from: [-62, 44], bend: [-128, 92], to: [40, 72], paw: "none" },
    { from: [62, 44], bend: [138, 110], to: [-38, 90], scale: 1.1, turn: 16 },
  ],
};

const PALM =
  '<circle cy="-20" r="31"/><circle cx="-28" cy="-36" r="14"/><circle cx="-10" cy="-52" r="14"/><circle cx="11" cy="-52" r="14"/><circle cx="29" cy="-35" r="14"/>';

/** Each stands on its wrist and points up. */
const PAWS = {
  palm:
    joined(PALM, CREAM) +
    `<g fill="${ROSE}" stroke="none"><ellipse cy="-14" rx="15" ry="12"/><circle cx="-25" cy="-35" r="6.5"/><circle cx="-9" cy="-48" r="6.5"/><circle cx="10" cy="-48" r="6.5"/><circle cx="26" cy="-34" r="6.5"/></g>`,
  back: `<path fill="${CREAM}" d="M0 10C-20 10-31-4-31-22C-31-42-18-53 0-53C18-53 31-42 31-22C31-4 20 10 0 10Z"/>${line("M-10-50V-37M10-50V-37", 6)}`,
  broad:
    joined(
      '<circle cy="-32" r="42"/><circle cx="-32" cy="-62" r="20"/><circle cy="-76" r="21"/><circle cx="32" cy="-62" r="20"/>',
      CREAM,
    ) + line("M-17-82V-64M17-82V-64", 7),
  none: "",
  thumb:
    joined(
      '<rect x="-31" y="-52" width="64" height="58" rx="24"/><path d="M-31-26C-31-52-20-66-18-86C-16-102 10-101 9-80C8-68 4-58 6-44Z"/>',
      CREAM,
    ) + line("M33-35H13M33-19H13M28-4H13", 6),
};
