/*
 * Draws what lies behind a slide: a gradient, a soft shade in the middle, and a faint white figure
 * that turns or grows as the slide goes on. Colours follow the slide's index, while the figure and
 * its motion follow its key. The shared position drives the motion through animated styles. The
 * emoji slide gets a layer of rising emoji on top.
 */
import { type ReactNode, useId } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { useAnimatedStyle } from "react-native-reanimated";
import Svg, { Circle, Defs, Path, RadialGradient, Rect, Stop } from "react-native-svg";
import { Gradient } from "../platform/Gradient";
import { partOver, type SlideTime } from "../ui/ProgressBars";
import { useReduceMotion } from "../ui/useReduceMotion";
import { EmojiRain } from "./EmojiRain";
import { colorsOf } from "./slideColors";
import type { SlideKey } from "./slideKeys";
import { WHITE } from "./words";

interface BackdropProps extends SlideTime {
  slide: SlideKey;
}

/** The slide's colours, and a large faint figure on them that moves a little while it lasts. */
export function Backdrop({ slide, index, position }: BackdropProps) {
  const { gradient, shade } = colorsOf(index);
  const { figure, ...motion } = FIGURES[slide];
  // The circle's fill finds its gradient by this id, which must differ from that of any other
  // backdrop on the screen.
  const shadeId = useId();
  // The shade's square view box is stretched to the window, so its circle becomes an ellipse that
  // touches all four edges.
  return (
    <View aria-hidden style={[StyleSheet.absoluteFill, styles.backdrop]}>
      <Gradient colors={gradient} style={StyleSheet.absoluteFill} />
      <View style={StyleSheet.absoluteFill}>
        <Svg width="100%" height="100%" viewBox="-50 -50 100 100" preserveAspectRatio="none">
          <Defs>
            <RadialGradient id={shadeId}>
              <Stop offset={0} stopColor={shade} stopOpacity={0.6} />
              <Stop offset={0.45} stopColor={shade} stopOpacity={0.42} />
              <Stop offset={1} stopColor={shade} stopOpacity={0} />
            </RadialGradient>
          </Defs>
          <Circle r={50} fill={`url(#${shadeId})`} />
        </Svg>
      </View>
      <MovingFigure {...motion} index={index} position={position}>
        {figure}
      </MovingFigure>
      {slide === "emoji" && <EmojiRain index={index} position={position} />}
    </View>
  );
}

interface Motion {
  /** How far above the middle its own middle lies. */
  rise?: number;
  /** In degrees, over the whole slide. */
  turn?: number;
  /**
   * Added to the scale by the end: 0.14 grows the figure to 1.14 times its size.
   */
  growth?: number;
}

interface MovingFigureProps extends Motion, SlideTime {
  children: ReactNode;
}

/** Large enough to fill the window however it is turned. */
function MovingFigure({ rise = 0, turn = 0, growth = 0, index, position, children }: MovingFigureProps) {
  const { width, height } = useWindowDimensions();
  const isStill = useReduceMotion();
  // A square as wide as the window's diagonal covers it at any angle. A raised middle is farther
  // from the lower corners, by at most the rise, hence twice that on top. A window of 390 by 844
  // has a diagonal of about 930, which with a rise of 84 makes 1098.
  const size = Math.hypot(width, height) + 2 * rise;
  // Centred, then moved up. In that example left is -354 and top is -211, so the lower edge, at
  // 887, still lies below the window's.
  const place = { height: size, left: (width - size) / 2, top: (height - size) / 2 - rise, width: size };
  const moving = useAnimatedStyle(() => {
    // With reduced motion the figure stays as it is at the start. Otherwise a turn of 20 stands at
    // 10 degrees halfway through.
    const way = isStill ? 0 : partOver(position.value, index);
    return { transform: [{ rotate: `${turn * way}deg` }, { scale: 1 + growth * way }] };
  });
  return (
    <Animated.View style={[styles.figure, place, moving]}>
      <Svg width="100%" height="100%" viewBox="-500 -500 1000 1000">
        {children}
      </Svg>
    </Animated.View>
  );
}

const rays = (
  <Path
    d={Array.from({ length: 12 }, (_, ray) => {
      // Twelve wedges, 15 degrees wide and 30 apart: the one at index 1 goes from 22.5 to 37.5.
      // Their sides are 710 long, just more than the 707 from the middle of the view box to its
      // corner.
      const [from, to] = [ray * 30 - 7.5, ray * 30 + 7.5].map((degrees) => (degrees * Math.PI) / 180);
      return `M0 0L${710 * Math.cos(from)} ${710 * Math.sin(from)} ${710 * Math.cos(to)} ${710 * Math.sin(to)}Z`;
    }).join("")}
    fill={WHITE}
    fillOpacity={0.07}
  />
);

/**
 * Full discs, not outlines. They lie on each other, so the white adds up towards the middle, where
 * all of them overlap.
 */
const rings = [130, 210, 300, 400, 510].map((radius) => (
  <Circle key={radius} r={radius} fill={WHITE} fillOpacity={0.045} />
));

/**
 * Each is centred on the origin, around which it is rotated, so they fan out from a common middle.
 */
const frames = [-12, 0, 12].map((angle) => (
  <Rect
    key={angle}
    x={-190}
    y={-250}
    width={380}
    height={500}
    rx={36}
    fill={WHITE}
    fillOpacity={0.06}
    transform={`rotate(${angle})`}
  />
));

/** Rays come from behind the picture at the top of a slide. */
const PICTURE_RISE = 84;

/**
 * The type demands an entry for each slide key. A motion that is left out counts as 0.
 */
const FIGURES: Record<SlideKey, Motion & { figure: ReactNode }> = {
  empty: { figure: rays, turn: 20, rise: PICTURE_RISE },
  intro: { figure: rays, turn: 20, rise: PICTURE_RISE },
  people: { figure: rings, growth: 0.14 },
  when: { figure: rings, growth: 0.14 },
  streak: { figure: rings, growth: 0.14 },
  emoji: { figure: rings, growth: 0.14 },
  media: { figure: frames, turn: -6, growth: 0.08 },
  top: { figure: frames, turn: -6, growth: 0.08 },
  awards: { figure: rays, turn: 20 },
  outro: { figure: rays, turn: 20, rise: PICTURE_RISE },
};

/**
 * The figure is larger than the window by design, so what sticks out is cut off.
 */
const styles = StyleSheet.create({
  backdrop: { overflow: "hidden" },
  figure: { position: "absolute" },
});
