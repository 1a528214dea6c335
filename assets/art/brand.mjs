/*
 * Builds the SVG markup for the app's mark, icons, splash, call buttons and welcome pictures.
 * Shared strings are put together once on loading, while each exported entry is a function without
 * arguments that makes its picture when called. The mark finds its masks and clip path by id, so
 * icon and bare hand over MARK_DEFINITIONS along with it. ICONS feeds two exports: a new entry
 * turns up in app under an "icon-" name at scale 0.62, and in icons under its own name at 0.95.
 */
import { AMBER, CYAN, INK } from "./kit/colours.mjs";
import { ARMS, fox } from "./kit/fox.mjs";
import { bear, bird } from "./kit/friends.mjs";
import { heart, star } from "./kit/props.mjs";
import { at, clipped, drawing, small } from "./kit/svg.mjs";

// The mark: a planet that is a speech bubble that is a fox, in its orbit. Flat, unlike the pictures: it has to hold at
// 24 pixels.
const PLANET =
  "M148 168C144 128 148 96 156 74Q162 62 173 69C198 84 219 102 233 119Q256 114 279 119C293 102 314 84 339 69Q350 62 356 74C364 96 368 128 364 168C386 192 398 222 398 256C398 334 336 396 256 396C240 396 226 394 212 389C190 414 158 428 118 424C138 406 148 386 148 352C126 326 114 292 114 256C114 222 126 192 148 168Z";
/**
 * Stands without a fill, hence black, in the mask named planet. Black hides there, so the star
 * becomes a hole that shows what lies behind.
 */
const STAR =
  "M256 148C261 175 268 182 294 187C268 192 261 199 256 226C251 199 244 192 218 187C244 182 251 175 256 148Z";
/**
 * Turns about the ellipse's own centre, so the ring tilts without moving. The clip path uses the
 * same turn, which keeps its cut on the ring's long axis.
 */
const TILT = 'transform="rotate(-18 256 262)"';
const ellipse = (width, colour) =>
  `<ellipse cx="256" cy="262" rx="200" ry="60" fill="none" stroke="${colour}" stroke-width="${width}" ${TILT}/>`;

/**
 * Both masks leave a gap of 15 units where ring and planet meet. In planet the near ring is cut
 * out 56 wide but later drawn 26 wide: (56 - 26) / 2 = 15. In far the planet's outline of 30
 * reaches 15 beyond its edge. A new ring width has to be carried over here.
 */
const MARK_DEFINITIONS = `<clipPath id="near"><path d="M-60 262H580V562H-60Z" ${TILT}/></clipPath>
<mask id="planet"><path fill="#FFF" d="M0 0H512V512H0Z"/><path d="${STAR}"/><g clip-path="url(#near)">${ellipse(56, "#000")}</g></mask>
<mask id="far"><path fill="#FFF" d="M0 0H512V512H0Z"/><path d="${PLANET}" stroke="#000" stroke-width="30"/></mask>`.replaceAll(
  "\n",
  "",
);

/**
 * The order takes the ring round the planet: first the ring with the planet's shape cut away, then
 * the planet, then the lower half of the ring on top.
 */
const mark = (planet, ring) =>
  `<g mask="url(#far)">${ellipse(26, ring)}</g><path mask="url(#planet)" fill="${planet}" d="${PLANET}"/><g clip-path="url(#near)">${ellipse(26, ring)}</g>`;

/** By the names under which the phone knows the icons; "Classic" is the normal one. Grounds from the rim inwards. */
const ICONS = {
  classic: { grounds: ["#5B4BFF", "#6E5BFF", "#826CFF"], planet: "#FFF", ring: AMBER },
  ocean: { grounds: ["#0A7CFF", "#1E92FF", "#38A9FF"], planet: "#FFF", ring: "#B8F5FF" },
  sunset: { grounds: ["#EE5A24", "#F7732F", "#FF8E3F"], planet: "#FFF", ring: "#FFE28A" },
  forest: { grounds: ["#0F7D55", "#159466", "#1FAB74"], planet: "#FFF", ring: "#D9F78F" },
  daylight: { grounds: ["#E9E5FF", "#F4F1FF", "#FFFFFF"], planet: "#5B4BFF", ring: "#FFB13D" },
};

const flat = (width, height, content, definitions) => drawing(width, height, content, definitions, "none");

/** `scale` is the mark's part of the picture: launchers cut adaptive icons down to the middle 72 of 108 points. */
const icon =
  ({ grounds: [far, middle, near], planet, ring }, scale, corner = 0) =>
  () =>
    flat(
      512,
      512,
      `<rect width="512" height="512" rx="${corner}" fill="${far}"/>` +
        at(
          [256, 256],
          `<circle r="224" fill="${middle}"/><circle r="164" fill="${near}"/>${at([-256, -250], mark(planet, ring))}`,
          { scale },
        ),
      MARK_DEFINITIONS,
    );
/**
 * Has no ground, so the star and the gaps stay see-through. Where planet and ring are both white,
 * the gaps alone keep them apart.
 */
const bare = (planet, ring, scale) => () =>
  flat(512, 512, at([256, 256], at([-256, -250], mark(planet, ring)), { scale }), MARK_DEFINITIONS);

/** What the phone shows of the app outside of it. */
export const app = {
  icon: icon(ICONS.classic, 0.95),
  favicon: icon(ICONS.classic, 1, 120),
  ...Object.fromEntries(Object.entries(ICONS).map(([id, colours]) => [`icon-${id}`, icon(colours, 0.62)])),
  "icon-monochrome": bare("#FFF", "#FFF", 0.62),
  notification: bare("#FFF", "#FFF", 1.1),
  splash: bare("#FFF", AMBER, 1.1),
};

const MICROPHONE =
  '<rect x="196" y="64" width="120" height="224" rx="60" fill="#FFF"/>' +
  '<path fill="none" stroke="#FFF" stroke-width="36" stroke-linecap="round" d="M136 224V240A120 120 0 0 0 376 240V224M256 364V440M192 440H320"/>';
/**
 * Leaves out the stroke's colour and width because microphone_off uses it twice with different
 * ones.
 */
const SLASH = 'fill="none" stroke-linecap="round" d="M104 88L408 424"';

/** Buttons of the small window in which a call goes on. Their names are those of Android's resources. */
export const smallWindow = {
  microphone: () => flat(512, 512, MICROPHONE),
  // The mask takes a band 92 wide out of the microphone and the slash fills 36 of it, so 28 units
  // stay clear on either side.
  microphone_off: () =>
    flat(
      512,
      512,
      `<g mask="url(#cut)">${MICROPHONE}</g><path stroke="#FFF" stroke-width="36" ${SLASH}/>`,
      `<mask id="cut"><path fill="#FFF" d="M0 0H512V512H0Z"/><path stroke="#000" stroke-width="92" ${SLASH}/></mask>`,
    ),
  hang_up: () =>
    flat(
      512,
      512,
      '<path fill="#FFF" d="M56 296C56 248 148 184 256 184S456 248 456 296V332C456 354 440 366 418 363L356 354C338 351 326 340 324 322L318 282C280 270 232 270 194 282L188 322C186 340 174 351 156 354L94 363C72 366 56 354 56 332Z"/>',
    ),
};

/** The icons as the settings show them. */
export const icons = Object.fromEntries(
  Object.entries(ICONS).map(([id, colours]) => [id, icon(colours, 0.95)]),
);

/**
 * A circle of radius 260 about 512 710. The arc stops one unit short of its start because SVG
 * leaves out an arc whose ends coincide.
 */
const WORLD = "M512 450A260 260 0 1 1 511 450Z";
const orbit = (width, colour) =>
  `<ellipse cx="512" cy="716" rx="436" ry="112" fill="none" stroke="${colour}" stroke-width="${width}" transform="rotate(-12 512 716)"/>`;
/** The near half; its colour reaches a little farther than its line, which hides the seam. */
const half = (id, top) =>
  `<clipPath id="${id}"><path d="M-60 ${top}H1100V1200H-60Z" transform="rotate(-12 512 716)"/></clipPath>`;

export const welcome = {
  // The whole ring is drawn first, the planet covers it, and the near half is then drawn again on
  // top. The id "near" names a different clip path in MARK_DEFINITIONS, so this picture and the
  // mark can't share one SVG document.
  planet: () =>
    drawing(
      1024,
      1024,
      orbit(54, INK) +
        orbit(34, "url(#gold)") +
        `<path fill="url(#world)" d="${WORLD}"/>` +
        clipped(
          WORLD,
          `<g fill="#FFF" opacity=".2"><path d="M240 600C330 550 390 600 460 576C520 556 550 520 640 540C690 550 720 520 790 560V620C740 600 700 630 630 616C550 600 520 650 430 650C350 650 310 620 240 660Z"/><path d="M240 830C340 790 420 840 520 820C620 800 700 850 800 810V850C700 890 620 860 540 880C440 900 340 840 240 880Z"/></g>` +
            `<g fill="#5B3CE0" opacity=".35"><circle cx="388" cy="722" r="30"/><circle cx="650" cy="690" r="20"/><circle cx="470" cy="920" r="24"/><circle cx="674" cy="780" r="34"/></g>` +
            `<path fill="${INK}" opacity=".22" fill-rule="evenodd" d="M240 440H790V980H240ZM180 640C180 820 320 920 470 920C620 920 716 810 716 670C716 380 180 380 180 640Z"/>`,
        ) +
        `<path fill="none" stroke-width="10" d="${WORLD}"/>` +
        `<path fill="none" stroke="#FFF" stroke-width="14" opacity=".6" d="M292 640C302 596 326 560 356 534"/>` +
        `<g clip-path="url(#line)">${orbit(54, INK)}</g><g clip-path="url(#near)">${orbit(34, "url(#gold)")}</g>` +
        at([500, 316], fox({ mouth: "open" }, { turn: -5, arms: [ARMS.onHip, ARMS.waving] })) +
        small([160, 548], bird({ look: "happy", wings: 56, beak: "open" }), 0.74, { turn: -10 }) +
        heart([118, 392], 1.1, -14) +
        small([874, 548], bear({ mouth: "open" }, { turn: 6 }), 0.66, { turn: 4 }) +
        star([760, 356], 1.1, CYAN),
      half("near", 712) + half("line", 718),
    ),
  // The last stop is fully transparent at the circle's edge, so the glow ends without a rim.
  glow: () =>
    flat(
      512,
      512,
      '<circle cx="256" cy="256" r="256" fill="url(#halo)"/>',
      '<radialGradient id="halo"><stop stop-color="#8B6CFF" stop-opacity=".7"/><stop offset=".4" stop-color="#7C6CFF" stop-opacity=".42"/><stop offset=".7" stop-color="#6A5CFF" stop-opacity=".13"/><stop offset="1" stop-color="#6A5CFF" stop-opacity="0"/></radialGradient>',
    ),
};
