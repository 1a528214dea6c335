/*
 * Draws a plan's picture with a dark gradient over it and whatever the caller puts on top, and the
 * pill that tells where the plan stands in time. The two are separate, so a cover can be used
 * without a pill, as a preview for instance. The pill's wording and its colours both come from the
 * plan's dates and `today`.
 */
import { Image } from "expo-image";
import { LinearGradient } from "expo-linear-gradient";
import type { ReactNode } from "react";
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import { coverFor } from "../ui/art";
import { Fonts, Radius, useTheme } from "../ui/theme";
import { planPhase, planWhen } from "./planTime";

interface PlanCoverProps {
  cover: string | null;
  isDimmed?: boolean;
  /** What is written at the top needs it too. */
  shadesTop?: boolean;
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

const FADE_MS = 200;
const SHADE = ["rgba(8,10,24,0)", "rgba(8,10,24,0.75)"] as const;
/**
 * Dark at both ends and clear at 35% of the height, which on a cover 280 high is 98 from the top.
 * The three stops in `locations` belong to these three colours; the two-colour shade goes without
 * stops and spreads evenly.
 */
const SHADE_WITH_TOP = ["rgba(8,10,24,0.45)", "rgba(8,10,24,0)", "rgba(8,10,24,0.82)"] as const;

/** The plan's picture, dark enough at the foot for white words. */
export function PlanCover({ cover, isDimmed = false, shadesTop = false, style, children }: PlanCoverProps) {
  // The order matters: later siblings are drawn over earlier ones, so the shade lies on the
  // picture and the children on the shade. Dimming touches the picture alone and leaves the words
  // at full strength.
  return (
    <View style={[styles.cover, style]}>
      <Image
        accessibilityLabel=""
        source={coverFor(cover).source}
        contentFit="cover"
        transition={FADE_MS}
        style={[StyleSheet.absoluteFill, isDimmed && styles.dimmed]}
      />
      <LinearGradient
        colors={shadesTop ? SHADE_WITH_TOP : SHADE}
        locations={shadesTop ? [0, 0.35, 1] : undefined}
        style={StyleSheet.absoluteFill}
      />
      {children}
    </View>
  );
}

/** Where the plan stands in time. */
export function PlanPill({
  plan,
  today,
}: {
  plan: { startsOn: string | null; endsOn: string | null };
  today: string;
}) {
  const theme = useTheme();
  // Only an ongoing plan gets the accent colour and the dot; all other phases share the dark,
  // half-transparent pill.
  const isOn = planPhase(plan, today) === "ongoing";
  const color = isOn ? theme.onAccent : "#FFFFFF";
  return (
    <View style={[styles.pill, { backgroundColor: isOn ? theme.accent : "rgba(8,10,24,0.55)" }]}>
      {isOn && <View style={[styles.dot, { backgroundColor: color }]} />}
      <Text style={[styles.pillText, { color }]}>{planWhen(plan, today)}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  // Behind a picture that is dimmed, or still on its way.
  cover: { backgroundColor: "#080A18", overflow: "hidden" },
  dimmed: { opacity: 0.55 },
  pill: {
    alignItems: "center",
    alignSelf: "flex-start",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 6,
    paddingHorizontal: 12,
    paddingVertical: 5,
  },
  dot: { borderRadius: 3, height: 6, width: 6 },
  pillText: { fontFamily: Fonts.semibold, fontSize: 13, lineHeight: 18 },
});
