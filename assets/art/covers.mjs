/*
 * Paints wide cover pictures as SVG, each from three strings kept in scenes: sky holds the
 * definitions, place the scenery, friends the figures in front. The helpers return pieces of
 * markup that a scene joins with +, so what comes later covers what comes earlier, and far things
 * have to be named first. The scene strings are built once when the module loads; the exported
 * functions only wrap them in a drawing. Stars and houses get their places from dice with fixed
 * seeds.
 */
import { AMBER, CYAN, INK, PINK } from "./kit/colours.mjs";
import { ARMS, bothArms, fox, head } from "./kit/fox.mjs";
import { bear, bearHead, bird } from "./kit/friends.mjs";
import { confetti, glasses, heart, line, mug, partyHat } from "./kit/props.mjs";
import { at, dice, drawing, small } from "./kit/svg.mjs";

// Places have no line, things and friends have one. The lower third stays quiet: a title lies on it.

const WIDTH = 1280;
/**
 * The figure 720 is also written out in land and in the sky's path in covers, and 1280 in many
 * scenes, so a new size means changing those too.
 */
const HEIGHT = 720;

/**
 * Spreads the colours evenly from top to bottom: three get the offsets 0, 0.5 and 1. It needs at
 * least two, since a single one gives 0 / 0 and an offset of NaN. The id has to stay "ground",
 * because covers fills the sky with it.
 */
const ground = (...colours) =>
  `<linearGradient id="ground" x2="0" y2="1">${colours.map((colour, i) => `<stop offset="${i / (colours.length - 1)}" stop-color="${colour}"/>`).join("")}</linearGradient>`;
/**
 * Takes only the upper edge and closes the shape along the bottom. The edge has to start at x 0
 * and end at 1280: from its last point the path drops straight to 720 and runs back to 0, so an
 * edge that stops early leaves the right side bare. "M0 330H1280" fills everything below 330.
 */
const land = (colour, d, more = "") => `<path fill="${colour}" d="${d}V720H0Z" ${more}/>`;
/**
 * The halo is a second disc in the same colour, drawn first so that the sun lies on it. A radius
 * of 58 gives a halo of 98.6, which is the room the sun really takes.
 */
const sun = (x, y, r, colour = "#FFF3C4") =>
  `<circle cx="${x}" cy="${y}" r="${r * 1.7}" fill="${colour}" opacity=".25"/><circle cx="${x}" cy="${y}" r="${r}" fill="${colour}"/>`;

const mist = (point, scale, opacity = 0.75) =>
  at(
    point,
    `<path fill="#FFF" opacity="${opacity}" d="M-90 20C-120 20-120-16-88-18C-84-50-36-58-20-32C0-56 46-48 48-18C86-26 104 20 70 20Z"/>`,
    { scale },
  );

/**
 * Each place is [x, y, scale]. At scale 1 the tip is 120 above the point and the trunk ends 44
 * below it, so [90, 500, 1.1] reaches from 368 down to 548.4. Trees later in the list cover
 * earlier ones.
 */
function pines(places, colour) {
  return places
    .map(([x, y, scale]) =>
      at(
        [x, y],
        `<path fill="${colour}" d="M0-120L34-66H18L46-22H24L56 24H-56L-24-22H-46L-18-66H-34Z"/><path fill="#5B3A4E" d="M-8 24H8V44H-8Z"/>`,
        { scale },
      ),
    )
    .join("");
}

/**
 * All stars draw on one dice in turn, so a higher count adds stars after those already there,
 * while another seed or bottom moves them.
 */
function stars(count, bottom, seed = 3) {
  const roll = dice(seed);
  return Array.from({ length: count }, () => {
    // Three rolls for each star, in the order x, y, radius. One more roll in between would shift
    // every star after it.
    const [x, y, r] = [roll(0, WIDTH), roll(0, bottom), roll(1.2, 3.4)].map(
      (value) => Math.round(value * 10) / 10,
    );
    // The rounded radius decides the brightness: 2.44 has become 2.4 and stays at 0.55, while 2.46
    // has become 2.5 and gets 0.9.
    return `<circle cx="${x}" cy="${y}" r="${r}" fill="#FFF" opacity="${r > 2.4 ? 0.9 : 0.55}"/>`;
  }).join("");
}

/**
 * The width is a radius, not the full breadth: 130 gives an ellipse 260 across and 33.8 high. It
 * switches its own outline off because it is used among the friends, outside the group that does
 * so for the scenery. It has to come before the figure that stands on it.
 */
const shadow = (x, y, width, opacity = 0.2) =>
  `<ellipse cx="${x}" cy="${y}" rx="${width}" ry="${width * 0.13}" fill="${INK}" opacity="${opacity}" stroke="none"/>`;

/** Houses side by side with some windows lit. */
function skyline(base, heights, colour, lit, seed) {
  // One dice serves the whole row: it rolls the width of a house, then once for each window place
  // in it. A new height can change the number of window places, and with that every house further
  // right.
  const roll = dice(seed);
  // Carried from house to house by the map below, which therefore has to run in order. The row
  // starts outside the picture, so the first house is cut by the edge.
  let x = -20;
  return heights
    .map((height) => {
      const width = Math.round(roll(74, 124));
      // Kept before x moves on, because the windows and walls are still measured from this house's
      // left side.
      const left = x;
      // With its gap a house takes 80 to 130 units, so 14 heights end somewhere between 1094 and
      // 1794, on average near 1444. With fewer heights the right edge of the picture is more
      // likely to stay empty.
      x += width + 6;
      const windows = [];
      // Windows of 12 by 16 stand in a grid of 27 by 34, and the limits keep them whole: a column
      // starts before left + width - 20, so it ends more than 8 from the right wall, and a row
      // ends more than 4 above the base. A house 100 wide and 90 high has columns at 16, 43 and 70
      // and rows at 24 and 58: six places, each lit with a chance of one half.
      for (let row = base - height + 24; row < base - 20; row += 34)
        for (let column = left + 16; column < left + width - 20; column += 27)
          if (roll() < 0.5) windows.push(`M${column} ${row}h12v16h-12Z`);
      // The walls stop 10 below the roof line to leave room for the round corners. All lit windows
      // of a house share one path; if there are none, its d is empty and nothing is drawn.
      return `<path fill="${colour}" d="M${left} ${base}V${base - height + 10}q0-10 10-10H${left + width - 10}q10 0 10 10V${base}Z"/><path fill="${lit}" opacity=".85" d="${windows.join("")}"/>`;
    })
    .join("");
}

/**
 * In each scene sky has to define the gradient "ground" and may add others, as camping does with
 * "embers". Among the friends, a shape that is to have no outline says so itself. The order there
 * does the hiding: shadows come before figures, the car's body after the heads in roadtrip, the
 * sledge after its riders in ski, and the table after the guests in dinner, which covers their
 * lower parts. The place of dinner is empty because its lamps and table are drawn with the
 * friends.
 */
const scenes = {
  beach: {
    sky: ground("#5CC8F5", "#BDEEFB", "#FFE9C9"),
    place:
      sun(1010, 130, 58) +
      mist([230, 120], 1.1) +
      mist([800, 84], 0.8) +
      land("#2BB8DE", "M0 330H1280") +
      `<path fill="#FFF" opacity=".5" d="M120 362h150v7h-150ZM820 356h190v7h-190ZM980 392h120v7h-120ZM300 398h90v7h-90Z"/>` +
      land("#FFF6E0", "M0 446C240 404 420 440 640 430C880 420 1080 450 1280 412") +
      land("#FFD991", "M0 462C240 420 420 456 640 446C880 436 1080 466 1280 428") +
      land("#FBC878", "M0 600C300 560 700 640 1280 570"),
    friends:
      shadow(420, 498, 60) +
      at(
        [420, 496],
        line("M0 0L-40-330", 24) +
          line("M0 0L-40-330", 9, "#FFF") +
          `<path fill="#FFF" d="M-260-250C-230-370-120-420-40-410C50-408 150-340 172-236C130-262 96-262 60-240C30-262-10-264-44-246C-80-270-120-272-156-252C-190-276-228-274-260-250Z"/>` +
          `<path fill="${PINK}" d="M-156-252C-150-330-100-400-40-410C-70-370-50-290-44-246C-80-270-120-272-156-252ZM60-240C70-300 20-390-40-410C50-408 150-340 172-236C130-262 96-262 60-240Z"/>`,
      ) +
      shadow(616, 502, 130) +
      at([600, 384], fox({ eyes: glasses, mouth: "open" }, { turn: -5, arms: [ARMS.onHip, ARMS.waving] }), {
        scale: 0.78,
      }) +
      at(
        [970, 362],
        small([0, -46], bird({ look: "happy", feet: false, beak: "open", wings: 30 }), 0.7) +
          `<ellipse cy="24" rx="112" ry="38" fill="#FFF"/><path fill="${PINK}" d="M-112 24C-112 12-96 2-72-4L-60 20C-74 26-76 34-60 40L-76 52C-100 46-112 36-112 24ZM112 24C112 12 96 2 72-4L60 20C74 26 76 34 60 40L76 52C100 46 112 36 112 24Z"/>`,
      ),
  },
  city: {
    sky: ground("#2B1B7A", "#7A4BE0", "#FF9DB4"),
    place:
      stars(60, 260) +
      sun(960, 150, 64, "#FFE9C0") +
      skyline(
        560,
        [210, 300, 180, 350, 250, 290, 170, 330, 230, 380, 260, 200, 310, 240],
        "#5A37BE",
        "#FFC9A8",
        5,
      ) +
      skyline(
        600,
        [120, 190, 260, 140, 220, 110, 90, 120, 230, 160, 270, 190, 130, 220],
        "#3A2196",
        "#FFD98A",
        11,
      ) +
      land("#24125E", "M0 500H1280"),
    friends:
      `<path fill="url(#coat)" transform="translate(0 480)" d="M-20 0H1300V260H-20Z"/><path fill="#A996FF" d="M-20 458H1300V500H-20Z"/>` +
      `<path fill="${INK}" opacity=".16" stroke="none" d="M60 540h120v10H60ZM240 580h120v10H240ZM900 540h120v10H900ZM1100 590h120v10H1100ZM520 560h120v10H520ZM700 620h120v10H700ZM160 650h120v10H160ZM1000 660h120v10H1000Z"/>` +
      at([470, 344], fox({ eyes: "happy", mouth: "open" }, { turn: 5, arms: [ARMS.onHip] }), {
        scale: 0.78,
      }) +
      at([780, 342], bear({ look: "happy", mouth: "open" }, { turn: -5 }), { scale: 0.8 }) +
      small([628, 404], bird({ look: "happy" }), 0.56) +
      heart([626, 250], 1.1, 6),
  },
  mountains: {
    sky: ground("#7CC8F8", "#D6F1FF", "#FFF1DC"),
    place:
      sun(300, 150, 56) +
      mist([1040, 110], 1.2) +
      mist([560, 80], 0.8) +
      land("#A9B8F5", "M0 420L150 250L260 340L420 160L600 360L760 230L900 350L1080 170L1280 380") +
      `<path fill="#FFF" d="M420 160L362 226L396 244L420 222L450 250L488 235ZM1080 170L1014 235L1050 250L1084 226L1110 250L1146 234Z"/>` +
      land("#7A83E6", "M0 520L180 370L330 470L640 250L900 470L1040 390L1280 520") +
      land("#3FB98A", "M0 520C200 450 380 500 640 486C900 470 1060 520 1280 470") +
      pines(
        [
          [90, 500, 1.1],
          [190, 520, 0.8],
          [1180, 490, 1.2],
          [1070, 510, 0.85],
          [980, 496, 0.6],
          [290, 496, 0.6],
        ],
        "#1F8F6C",
      ) +
      land("#2FA57C", "M0 590C260 540 640 600 1280 550"),
    friends:
      shadow(566, 522, 120) +
      shadow(806, 530, 70) +
      at([556, 396], bear({ mouth: "open" }, { turn: -4, arms: [ARMS.onHip, ARMS.waving] }), { scale: 0.8 }) +
      small([806, 456], bird({ look: "happy", wings: 30 }), 0.66) +
      at(
        [806, 382],
        `<path fill="${PINK}" d="M-46 0C-40-40 40-40 46 0Q0 14-46 0Z"/><path fill="${PINK}" d="M-70 0Q0 26 70 0Q60 16 0 18Q-60 16-70 0Z"/>`,
        { turn: 4, scale: 0.8 },
      ),
  },
  roadtrip: {
    sky: ground("#FF9D7A", "#FFC98F", "#FFE9BF"),
    place:
      sun(880, 230, 96, "#FFF0C0") +
      mist([250, 120], 1, 0.6) +
      land("#E9788F", "M0 400C160 320 300 380 460 340C640 290 760 380 920 350C1080 320 1180 370 1280 340") +
      land("#B9549A", "M0 450C220 390 420 440 640 420C880 400 1080 450 1280 410") +
      land("#54318F", "M0 476H1280") +
      `<path fill="#FFD98A" d="M40 590h130v12h-130ZM290 590h130v12h-130ZM540 590h130v12h-130ZM790 590h130v12h-130ZM1040 590h130v12h-130Z"/>`,
    friends: at(
      [640, 346],
      shadow(14, 230, 380, 0.3) +
        small([-196, -56], bearHead({ look: "happy", mouth: "open" }), 0.66) +
        small([4, -70], head({ mouth: "open" }), 0.72) +
        small([150, -32], bird({ look: "happy", feet: false, beak: "open" }), 0.5) +
        `<path fill="#D6F6FF" opacity=".85" d="M214 20L172-92Q170-100 180-100H192Q200-100 204-92L262 20Z"/>` +
        `<path fill="url(#sea)" d="M-320 40Q-320 4-284 4H236L312 44Q340 56 340 92V150Q340 176 314 176H-294Q-320 176-320 150Z"/>` +
        `<path fill="#FFF" d="M-320 70H336V104H-320Z"/>` +
        `<path fill="none" d="M-70 4V176M104 4V176"/>` +
        line("M-52 38H-22M122 38H152", 9) +
        `<circle cx="314" cy="128" r="17" fill="${AMBER}"/>` +
        [-180, 190]
          .map(
            (x) =>
              `<circle cx="${x}" cy="176" r="56" fill="${INK}"/><circle cx="${x}" cy="176" r="25" fill="#C9D6FF" stroke="none"/>`,
          )
          .join(""),
      { scale: 0.96 },
    ),
  },
  camping: {
    sky:
      ground("#120B3E", "#3B2490", "#7A55DB") +
      '<radialGradient id="embers"><stop stop-color="#FFB54D" stop-opacity=".5"/><stop offset="1" stop-color="#FFB54D" stop-opacity="0"/></radialGradient>',
    place:
      stars(110, 380, 8) +
      `<path fill="#FFEFC2" d="M1010 70A70 70 0 1 0 1076 170A80 80 0 0 1 1010 70Z"/>` +
      land("#2B1A78", "M0 420L200 270L360 390L560 240L760 400L960 280L1280 430") +
      pines(
        [
          [60, 470, 1.5],
          [170, 490, 1.1],
          [1200, 470, 1.6],
          [1090, 480, 1.1],
          [280, 470, 0.8],
          [1000, 470, 0.8],
        ],
        "#1C1158",
      ) +
      land("#33206F", "M0 490C300 450 800 480 1280 460") +
      `<ellipse cx="700" cy="520" rx="420" ry="120" fill="url(#embers)"/>`,
    friends:
      at(
        [390, 514],
        `<path fill="#F0557C" d="M0-270L230 0H-190Z"/><path fill="#FF8FA9" d="M0-270L60 0H-190Z"/><path fill="#3A1B66" d="M0-270L26 0H-110Z"/><path fill="#FFC2D0" d="M0-270L-110 0H-150Z"/>`,
      ) +
      shadow(900, 524, 110, 0.3) +
      at(
        [890, 414],
        fox(
          { eyes: "happy", mouth: "open" },
          { turn: -5, arms: bothArms({ from: [60, 44], bend: [124, 92], to: [52, 100], turn: 10 }) },
        ),
        { scale: 0.7 },
      ) +
      small([548, 462], bird({ look: "happy" }), 0.56) +
      at(
        [710, 500],
        line("M-60 20L60-4M-60-4L60 20", 32) +
          line("M-60 20L60-4M-60-4L60 20", 14, "#A5673F") +
          `<path fill="#FF7A45" d="M0-150C20-110 62-84 58-34C54 4 24 14 0 14C-24 14-54 4-58-34C-60-66-34-76-30-104C-12-96-4-120 0-150Z"/><path fill="${AMBER}" stroke="none" d="M2-78C14-56 32-42 30-16C28 2 14 8 0 8C-14 8-28 2-30-16C-30-34-14-40-12-56C-4-54 0-66 2-78Z"/>`,
      ),
  },
  party: {
    sky: ground("#3A1FA8", "#8A45E0", "#FF6B9B"),
    place:
      `<path fill="#FFF" opacity=".1" d="M640-40L60 720H360ZM640-40L920 720H1240Z"/>` +
      `<path fill="none" stroke="${INK}" stroke-width="6" d="M0 60C200 150 420 150 640 70C860 150 1080 150 1280 60"/>` +
      [
        [70, 92],
        [170, 122],
        [280, 138],
        [390, 136],
        [500, 116],
        [590, 88],
        [690, 88],
        [780, 116],
        [890, 136],
        [1000, 138],
        [1110, 122],
        [1210, 92],
      ]
        .map(
          ([x, y], i) =>
            `<path fill="${[AMBER, CYAN, PINK, "#3DD68C"][i % 4]}" d="M${x - 26} ${y - 6}L${x + 26} ${y - 6}L${x} ${y + 46}Z"/>`,
        )
        .join("") +
      land("#2B1573", "M0 500C300 460 980 460 1280 500"),
    friends:
      confetti([
        [120, 250],
        [210, 330],
        [520, 210],
        [800, 200],
        [820, 330],
        [1080, 240],
        [1140, 350],
        [1050, 420],
        [180, 440],
        [506, 400],
        [90, 380],
        [1200, 230],
      ]) +
      shadow(360, 500, 110, 0.4) +
      shadow(664, 500, 110, 0.4) +
      shadow(934, 500, 90, 0.4) +
      at([360, 376], bear({ look: "happy", mouth: "open" }, { turn: -5, arms: ARMS.cheering }), {
        scale: 0.78,
      }) +
      small([352, 222], partyHat, 0.72, { turn: -8 }) +
      at(
        [660, 370],
        fox(
          { eyes: "happy", mouth: "laugh" },
          { turn: 4, arms: ARMS.cheering, over: at([0, -88], partyHat) },
        ),
        { scale: 0.78 },
      ) +
      small([934, 408], bird({ look: "happy", wings: 60, beak: "open" }), 0.9) +
      small([926, 312], partyHat, 0.6, { turn: 8 }),
  },
  ski: {
    sky: ground("#5AA9F2", "#BFE3FF", "#F3FAFF"),
    place:
      sun(1050, 120, 50) +
      land("#B9CFF7", "M0 380L180 210L330 330L520 150L720 350L920 220L1100 340L1280 240") +
      `<path fill="#FFF" d="M520 150L456 212L490 232L520 208L552 236L590 220Z"/>` +
      land("#E3EEFF", "M0 330C200 330 420 420 700 440C940 460 1120 500 1280 500") +
      pines(
        [
          [120, 360, 1.1],
          [230, 380, 0.8],
          [1150, 500, 1.3],
          [1050, 490, 0.85],
          [340, 400, 0.6],
        ],
        "#2E7FA8",
      ) +
      land("#FFF", "M0 420C260 420 520 520 1280 560") +
      land("#DCE9FF", "M0 560C360 540 700 640 1280 640"),
    friends: at(
      [640, 474],
      line("M-260 60L210 60C260 60 280 20 250-4", 30) +
        line("M-260 60L210 60C260 60 280 20 250-4", 13, PINK) +
        line("M-150 8V54M130 8V54", 18) +
        at([70, -122], fox({ mouth: "laugh", eyes: "happy" }, { turn: 6, arms: ARMS.cheering }), {
          scale: 0.74,
        }) +
        small([-150, -62], bird({ look: "happy", beak: "open", wings: 50 }), 0.66) +
        `<rect x="-240" y="-14" width="440" height="34" rx="14" fill="#C98A52"/>`,
      { turn: 8 },
    ),
  },
  dinner: {
    sky: ground("#5A2E8F", "#B9508F", "#FF9D7A"),
    place: "",
    friends:
      [300, 640, 980]
        .map(
          (x) =>
            `<path fill="#FFE9B0" stroke="none" opacity=".16" d="M${x - 50} 100L${x - 210} 470H${x + 210}L${x + 50} 100Z"/>${line(`M${x} 0V50`, 8)}<path fill="${AMBER}" d="M${x - 62} 108C${x - 54} 66 ${x - 30} 48 ${x} 48C${x + 30} 48 ${x + 54} 66 ${x + 62} 108Z"/>`,
        )
        .join("") +
      at([330, 364], bear({ look: "happy", mouth: "open" }, { turn: 4 }), { scale: 0.78 }) +
      at([640, 356], fox({ eyes: "happy", mouth: "open" }, { turn: -4, back: "", arms: ARMS.onCheeks }), {
        scale: 0.78,
      }) +
      small([940, 366], bird({ look: "open", beak: "open" }), 0.92) +
      `<path fill="#FFF3E6" d="M60 446H1220V760H60Z"/><path fill="${PINK}" stroke="none" d="M64 500H1216V516H64ZM64 540H1216V548H64Z"/>` +
      at(
        [640, 436],
        `<ellipse rx="150" ry="34" fill="#C9D6FF"/><ellipse cy="-10" rx="122" ry="26" fill="#F2A34C"/><ellipse cy="-14" rx="100" ry="19" fill="#FFD765" stroke="none"/><g fill="#E8505B" stroke="none"><ellipse cx="-50" cy="-16" rx="17" ry="6"/><ellipse cx="8" cy="-22" rx="17" ry="6"/><ellipse cx="52" cy="-12" rx="17" ry="6"/><ellipse cx="-8" cy="-6" rx="17" ry="6"/></g>`,
      ) +
      small([400, 410], mug, 0.6) +
      small([860, 410], mug, 0.6, { flip: true }),
  },
};

/**
 * Makes one function for each scene, under the same name. The sky string only defines the
 * gradient; the full-size path is what shows it, and has to come first or it would cover the
 * place. The friends follow after the group without outlines, so they lie in front of all scenery.
 */
export const covers = Object.fromEntries(
  Object.entries(scenes).map(([id, { sky, place, friends }]) => [
    id,
    () =>
      drawing(
        WIDTH,
        HEIGHT,
        `<g stroke="none"><path fill="url(#ground)" d="M0 0H1280V720H0Z"/>${place}</g>${friends}`,
        sky,
      ),
  ]),
);
