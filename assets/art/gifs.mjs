/*
 * Draws short looping animations one instant at a time: draw takes the time within the loop and
 * returns the markup for that picture, with nothing kept between calls. Movement comes from sway,
 * swell and passing; the first two close the loop only if their times is a whole number. Scattered
 * things are rolled anew for every picture from a fixed seed, and dice has to repeat its rolls for
 * it, or they would jump about. What is joined later lies in front.
 */
import { AMBER, CYAN, INK } from "./kit/colours.mjs";
import { ARMS, bothArms, fox, head, paw, tail } from "./kit/fox.mjs";
import { bear, bird } from "./kit/friends.mjs";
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
  sleepLetter,
  star,
  steam,
} from "./kit/props.mjs";
import { at, dice } from "./kit/svg.mjs";

/** From -1 to 1 and back, so many times in the loop. */
const sway = (time, times = 1, ahead = 0) => Math.sin(2 * Math.PI * (times * time + ahead));
/** From 0 to 1 and back. */
const swell = (time, times = 1, ahead = 0) => (1 - Math.cos(2 * Math.PI * (times * time + ahead))) / 2;
/** From 0 to 1, then again from 0. */
const passing = (time, ahead = 0) => (time + ahead) % 1;

/**
 * Here x and y count in units of the picture, but the arms, held and over of a pose count in the
 * fox's own: 100 there are 86 in the picture.
 */
const foxAt = (face, { x = 256, y = 346, ...pose }) => at([x, y + 10], fox(face, pose), { scale: 0.86 });
const white = (d, width = 12) => line(d, width, "#FFF");

/** Small things that drift through the whole picture, over and over. */
function drifting(count, time, height, draw) {
  // The count is also the seed, so another number of things rearranges them all.
  const roll = dice(count);
  return Array.from({ length: count }, (_, i) => {
    const [x, ahead, size] = [roll(30, 482), roll(), roll(0.6, 1.2)];
    // With height 480, ahead 0.75 and time 0.5, passing gives 0.25 and y is 120. The sideways sway
    // makes one full swing, so only y jumps when a thing starts again at the top.
    return draw([x + 10 * sway(time, 1, ahead), height * passing(time, ahead)], size, i);
  }).join("");
}

/**
 * Turns the fall of drifting into a climb. The extra 100 puts 50 below and 50 above the picture,
 * so hearts start again beyond its edges: with a height of 512 they go from 562 to -50.
 */
const rising = (count, time, height, colour) =>
  drifting(count, time, height + 100, ([x, y], size, i) =>
    heart([x, height + 50 - y], size, i % 2 ? 14 : -14, colour),
  );

const stars = (time, colour = "#FFF") => {
  const roll = dice(5);
  return Array.from({ length: 14 }, () => {
    const [x, y, ahead] = [roll(20, 492), roll(20, 300), roll()];
    // Each star has its own ahead, so they twinkle out of step, with radii between 2 and 6.
    return `<circle cx="${x}" cy="${y}" r="${2 + 4 * swell(time, 1, ahead)}" fill="${colour}" stroke="none"/>`;
  }).join("");
};

/**
 * Each a loop of pictures: `draw` gets a time from 0 to 1, which is 0 again. All are 512 units wide; `ground` is the
 * colour behind, from top to bottom. The service finds them by their names.
 */
export const gifs = {
  "hello hola": {
    height: 440,
    ground: ["#FFE08A", "#FF9F6B"],
    // The eyes shut for the last 15 percent of the loop, a blink. The spread keeps the rest of
    // ARMS.waving and replaces to and turn, which swing together twice: x between 162 and 210, the
    // turn between -32 and 12.
    draw: (time) =>
      foxAt(
        { mouth: "open", eyes: time > 0.85 ? "closed" : "open" },
        {
          x: 226,
          y: 292,
          turn: -4 + 3 * sway(time),
          arms: [
            ARMS.onHip,
            { ...ARMS.waving, to: [186 + 24 * sway(time, 2), -10], turn: -10 + 22 * sway(time, 2) },
          ],
        },
      ),
  },
  "haha lol risa": {
    height: 400,
    ground: ["#6BE3F5", "#5B7BFF"],
    draw: (time) =>
      foxAt(
        { eyes: "squeezed", mouth: "laugh", ears: [10, 10] },
        {
          y: 270 + 8 * sway(time, 3),
          turn: 9 * sway(time),
          arms: bothArms({ from: [60, 44], bend: [124, 92], to: [52, 100], turn: 10 }),
        },
      ) +
      [0, 0.5]
        .map((ahead) => {
          const way = passing(time * 2, ahead);
          // Squaring way makes the tears fall faster and faster while they move outwards evenly:
          // halfway, the left one is at 85 170. The right one mirrors it, since 130 + 382 is the
          // full width of 512.
          return (
            drop([130 - 90 * way, 130 + 160 * way * way], 1.1 - 0.4 * way, 50) +
            drop([382 + 90 * way, 130 + 160 * way * way], 1.1 - 0.4 * way, -50)
          );
        })
        .join(""),
  },
  "love amor": {
    height: 512,
    ground: ["#FFB3C4", "#C471ED"],
    draw: (time) =>
      rising(9, time, 512, "#FF6B8B") +
      foxAt(
        { eyes: "hearts", mouth: "open", blush: 0.8 },
        { y: 360, turn: 5 * sway(time), arms: ARMS.onCheeks },
      ),
  },
  "happy birthday fiesta": {
    height: 480,
    ground: ["#7C5CFF", "#3B2A9E"],
    // The i % 6 places at -99 -99 lie outside the picture and only push the real one further down
    // the list that confetti gets: for i = 8 it comes third.
    draw: (time) =>
      foxAt(
        { eyes: "happy", mouth: "laugh" },
        {
          y: 346 - 26 * swell(time, 2),
          turn: 6 * sway(time),
          arms: ARMS.cheering,
          over: at([0, -88], partyHat, { turn: -4 }),
        },
      ) + drifting(18, time, 480, (place, _, i) => confetti([...Array(i % 6).fill([-99, -99]), place])),
  },
  "good morning cafe": {
    height: 420,
    ground: ["#FFF0C2", "#FFB84D"],
    // The steam is placed in picture units, apart from the fox and its mug, so moving the fox
    // means moving both steams as well.
    draw: (time) =>
      at([256, 430], `<circle r="${230 + 10 * sway(time)}" fill="#FFF" opacity=".45" stroke="none"/>`) +
      foxAt(
        { eyes: time > 0.5 ? "happy" : "closed", mouth: "open" },
        {
          x: 212,
          y: 280,
          turn: -5 + 3 * sway(time),
          arms: [ARMS.onHip, { from: [60, 46], bend: [120, 100], to: [178, 56], scale: 1.25, turn: 20 }],
          held: at([206, 22], mug, { scale: 1.05, turn: 6 }),
        },
      ) +
      steam(362 + 6 * sway(time, 2), 214 - 8 * swell(time, 2)) +
      steam(396 - 6 * sway(time, 2), 214 - 8 * swell(time, 2, 0.5)),
  },
  "good night buenas noches": {
    height: 460,
    ground: ["#1B1464", "#5B4BFF"],
    // The moon is painted over the tail and under the head and paws. The outer at rocks them all
    // as one, while the stars stay still.
    draw: (time) =>
      stars(time) +
      at(
        [256, 320 + 8 * sway(time)],
        at([130, -40], tail(), { turn: 66, scale: 0.9 }) +
          at([0, 0], moon, { scale: 1.16, turn: -4 }) +
          at([-16, -84], head({ eyes: "closed", mouth: "small", ears: [24, 24] }), { turn: -7 }) +
          at([-96, 18], paw({ bend: [0, 0], to: [0, 1] }), { turn: 14 }) +
          at([76, 12], paw({ bend: [0, 0], to: [0, 1] }), { turn: -18 }),
        { turn: 4 * sway(time) },
      ) +
      [0, 0.5]
        .map((ahead) => {
          const way = passing(time, ahead);
          // Fades the letter in over the first quarter of its way and out over the last: 0.1 and
          // 0.9 both give 0.4. This hides its jump back to the start.
          return `<g opacity="${Math.min(1, 4 * way, 4 - 4 * way)}">${sleepLetter([360 + 90 * way, 150 - 110 * way], 0.7 + 0.6 * way)}</g>`;
        })
        .join(""),
  },
  "thank you gracias": {
    height: 460,
    ground: ["#C9F7D8", "#4CC9A0"],
    draw: (time) =>
      at(
        [256, 300],
        bear(
          { look: "happy", mouth: "open" },
          {
            turn: 5 * sway(time),
            arms: bothArms({ from: [60, 44], bend: [124, 92], to: [62, 78], turn: 10 }),
            held: heart([0, 66], 2.1 + 0.5 * swell(time, 2)),
          },
        ),
      ),
  },
  "wow omg": {
    height: 512,
    ground: ["#22D3EE", "#1C6DD0"],
    draw: (time) => {
      const size = 1 + 0.3 * swell(time);
      // Twelve rays stand 30 degrees apart and turn by 30 in a loop, so at the end each has
      // reached the next one's place and the restart can't be seen.
      const rays = Array.from({ length: 12 }, (_, i) =>
        at([256, 250], white("M0-240V-330", 16), { turn: 30 * i + 30 * time }),
      );
      return (
        rays.join("") +
        at(
          [256, 300],
          head({ eyes: "wide", mouth: "oh", ears: [24 * swell(time), 24 * swell(time)], blush: 0 }),
          {
            scale: size * 1.15,
            turn: 2 * sway(time, 6),
          },
        )
      );
    },
  },
  "yes ok": {
    height: 400,
    ground: ["#A8F0C6", "#2FB5C9"],
    draw: (time) => {
      // One value drives the wink, the paw's height and its size, which keeps them in step: at its
      // peak of 1 the paw is at 56 with a scale of 2.
      const pop = swell(time, 2);
      return foxAt(
        { eyes: pop > 0.5 ? "wink" : "open", mouth: "open" },
        {
          x: 212,
          y: 266,
          turn: -6 + 4 * sway(time, 2),
          arms: [
            ARMS.onHip,
            {
              ...{ from: [58, 50], bend: [130, 116], to: [190, 80 - 24 * pop] },
              ...{ paw: "thumb", scale: 1.6 + 0.4 * pop, turn: -52 },
            },
          ],
        },
      );
    },
  },
  "no way": {
    height: 400,
    ground: ["#FF9DB4", "#F0557C"],
    draw: (time) =>
      foxAt(
        { eyes: "cross", mouth: "pout", ears: [16, 16], blush: 0.9 },
        { x: 256 + 14 * sway(time, 2), y: 270, turn: 9 * sway(time, 2, 0.1), arms: ARMS.crossed },
      ) +
      cloud([70, 110 - 20 * swell(time, 2)], 0.7 + 0.2 * swell(time, 2)) +
      cloud([442, 110 - 20 * swell(time, 2, 0.5)], 0.7 + 0.2 * swell(time, 2, 0.5)),
  },
  "cool genial": {
    height: 420,
    ground: ["#2F1E9E", "#C471ED"],
    draw: (time) => {
      // Reaches 1 at about time 0.45 and stays there. As 1 - fall is squared, the glasses slow
      // down on landing: from 330 above their place they are 82.5 above it at half the fall.
      // Math.min returns exactly 1 in the end, so the star's test with === holds.
      const fall = Math.min(1, time * 2.2);
      return (
        foxAt(
          { mouth: "smirk" },
          { y: 288, turn: -6, arms: ARMS.crossed, over: at([0, 8 - 330 * (1 - fall) ** 2], glasses) },
        ) + (fall === 1 ? star([440, 90], 0.5 + swell(time, 2), AMBER) : "")
      );
    },
  },
  "thinking hmm": {
    height: 420,
    ground: ["#E4DCFF", "#A48BFF"],
    // Each dot runs a fifth of a swing behind the one before, so a wave passes through them. The
    // negative ahead suits swell, but in passing it could give a negative rest.
    draw: (time) =>
      foxAt(
        { eyes: "lookingUp", mouth: "small", brows: "raised" },
        {
          ...{ x: 206, y: 288, turn: 5 + 3 * sway(time) },
          arms: [
            { from: [-62, 46], bend: [-110, 116], to: [62, 100], paw: "none" },
            { from: [62, 50], bend: [170, 110], to: [54, 22], scale: 1.35, turn: 40 },
          ],
        },
      ) +
      cloud([426, 86], 1.3) +
      [0, 1, 2]
        .map(
          (i) =>
            `<circle cx="${394 + 32 * i}" cy="${90 - 12 * swell(time, 2, -i / 5)}" r="8" stroke="none" fill="${INK}"/>`,
        )
        .join(""),
  },
  "happy dance": {
    height: 400,
    ground: ["#FFD1DC", "#FF8E53"],
    // The birds are a quarter of a swing apart, so one is at the top of its hop when the other is
    // down. Math.abs makes two hops of each swing.
    draw: (time) =>
      [0, 0.5]
        .map((ahead, i) =>
          at(
            [150 + 212 * i, 236 - 44 * Math.abs(sway(time, 1, ahead / 2))],
            bird({ look: "happy", beak: "open", wings: 20 + 40 * swell(time, 2, ahead) }),
            {
              turn: (i ? -1 : 1) * 12 * sway(time, 1),
              scale: 0.82,
            },
          ),
        )
        .join("") +
      white(`M40 ${90 + 14 * sway(time, 2)}V50L78 40V${80 + 14 * sway(time, 2)}`, 10) +
      white(`M440 ${80 - 14 * sway(time, 2)}V40L478 30V${70 - 14 * sway(time, 2)}`, 10),
  },
  "on my way": {
    height: 360,
    ground: ["#BDEBFF", "#6FB7FF"],
    // The streaks run from 560 to -140 and are 90 long, so they start again out of sight. The head
    // is painted between the two parts of the plane, and the nearer part covers its lower edge.
    draw: (time) =>
      [0, 0.35, 0.7]
        .map((ahead, i) => cloud([600 - 690 * passing(time, ahead), 60 + 50 * i], 1.2 - 0.2 * i))
        .join("") +
      [0, 0.33, 0.66]
        .map((ahead, i) => white(`M${560 - 700 * passing(2 * time, ahead)} ${250 + 36 * i}h90`, 8))
        .join("") +
      at(
        [262, 250 + 12 * sway(time, 2)],
        `<path fill="#C9D6FF" d="M214 0L-150-62L-96 0Z"/>` +
          at([-20, -96], head({ mouth: "open", ears: [-4, 14 + 8 * sway(time, 4)] }), {
            turn: 6,
            scale: 0.9,
          }) +
          `<path fill="#9FB2F5" d="M214 0L-120 34L-84 88Z"/><path fill="#FFF" d="M214 0L-196 8L-120 40Z"/>`,
        { turn: -6 + 3 * sway(time, 2, 0.25), scale: 0.95 },
      ),
  },
  "sorry sad triste": {
    height: 420,
    ground: ["#8FA8D9", "#4A5FA8"],
    draw: (time) =>
      drifting(16, time, 420, ([x, y]) => white(`M${x} ${y}l-5 26`, 6)) +
      foxAt(
        { eyes: "wet", mouth: "wobble", ears: [40 + 6 * sway(time), 40 + 6 * sway(time)], brows: "worried" },
        {
          ...{ y: 290, turn: 4 * sway(time) },
          arms: bothArms({ from: [62, 44], bend: [130, 96], to: [42, 88], scale: 1.2, turn: 30 }),
        },
      ) +
      drop([186, 200 + 90 * passing(time * 2)], 0.8) +
      drop([326, 200 + 90 * passing(time * 2, 0.5)], 0.8),
  },
  "bravo applause": {
    height: 420,
    ground: ["#FFC857", "#FF6B8B"],
    draw: (time) => {
      // Four claps in a loop: the paws' target moves between 44 and 70, and both arms follow the
      // same value, so they meet at the same moment.
      const apart = 26 * swell(time, 4);
      return (
        foxAt(
          { eyes: "happy", mouth: "laugh" },
          {
            ...{ y: 284, turn: 4 * sway(time) },
            arms: bothArms({ from: [62, 44], bend: [136, 96], to: [44 + apart, 92], turn: 44, scale: 1.45 }),
          },
        ) +
        star([70, 80], 0.5 + 0.7 * swell(time, 2), "#FFF") +
        star([442, 80], 0.5 + 0.7 * swell(time, 2, 0.5), CYAN)
      );
    },
  },
};
