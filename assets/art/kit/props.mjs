/*
 * Supplies the objects around the animals as SVG text. Constants are drawn about their own origin
 * and wait for the caller to place them, while the functions take a point and place themselves.
 * Many outlines are made by stroking one path twice, wide in ink and then narrower in colour.
 */
import { AMBER, CREAM, CYAN, INK, PINK, VIOLET } from "./colours.mjs";
import { at, clipped, dice, joined, mirrored } from "./svg.mjs";

/**
 * Names its colour outright, so an outline stays ink even inside a group with another stroke or
 * none.
 */
export const line = (d, width = 9, colour = INK) =>
  `<path fill="none" stroke="${colour}" stroke-width="${width}" d="${d}"/>`;

export const heart = (point, scale = 1, turn = 0, colour = PINK) =>
  at(
    point,
    `<path fill="${colour}" d="M0 30C-34 8-38-22-18-27C-7-29 0-21 0-14C0-21 7-29 18-27C38-22 34 8 0 30Z"/>` +
      line("M-19-8C-19-14-16-16-12-16", 5, "#FFF"),
    { turn, scale },
  );

/**
 * The colour is the third argument here but the fourth in `heart`, where the turn comes third.
 */
export const star = (point, scale = 1, colour = AMBER) =>
  at(
    point,
    `<path fill="${colour}" stroke-width="8" d="M0-36C5-13 13-5 36 0C13 5 5 13 0 36C-5 13-13 5-36 0C-13-5-5-13 0-36Z"/>`,
    { scale },
  );

export const drop = (point, scale = 1, turn = 0) =>
  at(
    point,
    `<path fill="#7FE3F7" d="M0-26C10-10 18 0 18 10C18 21 10 28 0 28C-10 28-18 21-18 10C-18 0-10-10 0-26Z"/>` +
      line("M-8 10C-8 15-5 18-1 19", 5, "#FFF"),
    { turn, scale },
  );

/** Small bright pieces, without a line. */
export function confetti(places) {
  const colours = [PINK, AMBER, CYAN, VIOLET];
  // One turn is drawn per piece, in list order, for circles too, where it does not show.
  const roll = dice(7);
  return places
    .map(([x, y], i) => {
      // Four colours repeat along the list, so the fifth place gets the first colour again.
      const fill = `fill="${colours[i % colours.length]}" stroke="none"`;
      // Indexes 0, 3, 6 and so on become circles, the rest rectangles. With four colours and a
      // step of three, the pairing of shape and colour repeats after twelve places.
      const piece =
        i % 3 ? `<rect x="-8" y="-13" width="17" height="27" rx="4" ${fill}/>` : `<circle r="11" ${fill}/>`;
      return at([x, y], piece, { turn: roll(-70, 70) });
    })
    .join("");
}

/**
 * The handle comes first, and its ends at x 56 and 52 vanish behind the cup, whose side is at 62.
 * Strokes of 34 and 16 leave an outline of 9.
 */
export const mug =
  line("M56-14C96-18 96 40 52 36", 34) +
  line("M56-14C96-18 96 40 52 36", 16, CYAN) +
  `<path fill="${CYAN}" d="M-62-46H62V26C62 52 42 64 20 64H-20C-42 64-62 52-62 26Z"/>` +
  `<path fill="${INK}" opacity=".12" stroke="none" d="M34-46H62V26C62 52 42 64 20 64H0C24 60 34 40 34 20Z"/>` +
  `<ellipse cy="-46" rx="62" ry="16" fill="${CREAM}"/><ellipse cy="-43" rx="47" ry="9" fill="#8A4B3A" stroke="none"/>`;

/**
 * Rises 48 from the point given, so x and y are the lower end.
 */
export const steam = (x, y) =>
  line(`M${x} ${y}C${x - 16} ${y - 16} ${x + 16} ${y - 30} ${x} ${y - 48}`, 20) +
  line(`M${x} ${y}C${x - 16} ${y - 16} ${x + 16} ${y - 30} ${x} ${y - 48}`, 8, "#FFF");

/**
 * The lenses run from y -8 to 40, inside their gradient's range of -10 to 40. Moving the glasses
 * has to happen in a group around them, or the colours shift.
 */
export const glasses =
  `<path fill="${INK}" d="M-112-18H112L108-2C104 36 88 50 62 50C36 50 22 36 14 4Q0-4-14 4C-22 36-36 50-62 50C-88 50-104 36-108-2Z"/>` +
  mirrored(`<path fill="url(#lens)" stroke="none" d="M26-8H100C98 26 86 40 62 40C42 40 32 28 26-8Z"/>`) +
  line("M-84 2L-94 22M-66 0L-82 30M42 2L34 16M60 0L46 26", 6, "#FFF");

/**
 * The stripes overshoot the cone and are clipped to it, then the cone is outlined over the cut.
 * The origin is the middle of the brim, so the hat is placed by where it sits on the head.
 */
export const partyHat =
  clipped(
    "M-48 0C-20 14 20 14 48 0L6-104Q0-112-6-104Z",
    `<path fill="${AMBER}" d="M-60-120H60V20H-60Z"/><path fill="${PINK}" d="M-60-4L60-44V-16L-60 24ZM-60-60L60-100V-72L-60-32Z"/>`,
  ) +
  `<path fill="none" d="M-48 0C-20 14 20 14 48 0L6-104Q0-112-6-104Z"/><circle cy="-112" r="17" fill="${CYAN}"/>`;

/** A crescent like a bowl. */
export const moon =
  `<path fill="url(#moon)" d="M-190-96C-186 36-100 118 6 118C110 118 186 46 196-70Q196-84 184-76C150-10 90 16 20 10C-70 4-136-44-172-106Q-188-116-190-96Z"/>` +
  `<g fill="${INK}" stroke="none" opacity=".12"><circle cx="-84" cy="40" r="17"/><circle cx="-36" cy="82" r="11"/><circle cx="120" cy="44" r="14"/></g>`;

/** A paper plane seen from its side, flying right. The rider sits between its far and its near wing. */
export const plane = {
  far: `<path fill="#C9D6FF" d="M214 0L-150-62L-96 0Z"/>`,
  near: `<path fill="#9FB2F5" d="M214 0L-120 34L-84 88Z"/><path fill="#FFF" d="M214 0L-196 8L-120 40Z"/>`,
};

export const cloud = (point, scale = 1, colour = "#FFF") =>
  at(
    point,
    joined('<circle cx="-30" cy="4" r="22"/><circle r="30"/><circle cx="32" cy="6" r="20"/>', colour),
    { scale },
  );

/**
 * `scale` has no default here, unlike in the other props that take one.
 */
export const sleepLetter = (point, scale) =>
  at(point, line("M-14-16H14L-14 16H14", 28) + line("M-14-16H14L-14 16H14", 11, CYAN), { scale });

/**
 * The bells and legs come before the dial, which covers their inner ends.
 */
export const clock =
  mirrored(`<path fill="${PINK}" d="M34-92C44-116 82-110 92-78Q96-66 84-60Z"/>`) +
  line("M-56 72L-76 100M56 72L76 100", 28) +
  line("M-56 72L-76 100M56 72L76 100", 11, "#C9D6FF") +
  `<circle r="92" fill="url(#sea)"/><circle r="66" fill="#FFF"/>` +
  line("M0-38V0L26 18", 11) +
  `<g stroke="none" fill="${VIOLET}"><circle cy="-50" r="5"/><circle cy="50" r="5"/><circle cx="-50" r="5"/><circle cx="50" r="5"/></g>`;

/**
 * The point is the centre of the upper face; the edge hangs down to 34 below it, which matters
 * when stacking.
 */
export const coin = (point) =>
  at(
    point,
    `<path fill="#F29B38" d="M-46 0V16C-46 40 46 40 46 16V0Z"/><ellipse rx="46" ry="20" fill="${AMBER}"/>` +
      `<ellipse rx="27" ry="10" fill="none" stroke="#F29B38" stroke-width="6"/>`,
  );
