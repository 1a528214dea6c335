/*
 * Draws a friend on the map as a face in a ring above a tip, with an emoji for an active status
 * and a label with name and age. How old the position is decides the rest: a fresh one pulses, a
 * stale one is faded. The label makes the marker taller, so the caller has to shift the pin by
 * friendMarkerOffset, asking with the same state it passes as `compact` and `selected`.
 */
import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated from "react-native-reanimated";
import type { User } from "../../db/peopleQueries";
import { activeStatus } from "../../people/status";
import type { MapPoint } from "../../platform/mapContract";
import { Avatar } from "../../ui/Avatar";
import { timeAgo } from "../../ui/dates";
import { Fonts, Shadow, useTheme } from "../../ui/theme";
import { firstName } from "../live/sharerNames";
import { usePulse } from "../live/usePulse";
import { PulseDisc, useSelectedStyle } from "./markerParts";
import { Tip } from "./Tip";

interface FriendMarkerProps {
  user: User;
  /**
   * In milliseconds, like `now`. A new value also starts the pulse again.
   */
  recordedAt: number;
  now: number;
  selected: boolean;
  /** Without the label, unless it is selected. */
  compact?: boolean;
}

const STALE_MS = 3_600_000;
const FRESH_MS = 120_000;
const WAVE_MS = 1800;
const FACE = 38;
/**
 * The face with 2 of padding and 2 of border on either side: 38 + 8 = 46. It has to change
 * together with the `ring` style.
 */
const RING = 46;
/**
 * Used by the label's style and by the offset, so the two can't drift apart.
 */
const LABEL = { height: 32, margin: 2 };

/** Keeps the tip on the place, whether or not the label hangs below it. */
export function friendMarkerOffset(expanded: boolean): MapPoint {
  // Both results are constants, so the pin gets the same array at each drawing and not an equal
  // new one.
  return expanded ? LABELLED : BARE;
}
const BARE: MapPoint = [0, 0];
/**
 * 32 + 2 = 34 downwards, just what the label adds below the tip.
 */
const LABELLED: MapPoint = [0, LABEL.height + LABEL.margin];

export const FriendMarker = memo(function FriendMarker(marker: FriendMarkerProps) {
  const { user, recordedAt, now, selected, compact = false } = marker;
  const theme = useTheme();
  const growing = useSelectedStyle(selected, 1.12);
  // A position 90 seconds old pulses, one 120 seconds old doesn't. Passing `recordedAt` as the
  // cause lets the waves begin anew with each new position, even if the marker was fresh all
  // along.
  const phase = usePulse(WAVE_MS, Date.now() - recordedAt < FRESH_MS, recordedAt);
  // Being selected outweighs `compact`.
  const isLabelled = selected || !compact;
  const color = selected ? theme.accent : theme.background;
  // Undefined without an active status, and then there is no badge.
  const emoji = activeStatus(user, now)?.emoji;
  // At 61 minutes the marker is drawn at 0.55 opacity; at exactly 60 it is still full.
  const age = now - recordedAt;
  return (
    <View style={[styles.marker, { width: isLabelled ? 104 : 56, opacity: age > STALE_MS ? 0.55 : 1 }]}>
      <Animated.View style={[styles.pin, growing]}>
        {age < FRESH_MS && (
          <PulseDisc phase={phase} size={RING} color={theme.accent} opacity={0.5} growth={1.1} />
        )}
        <View
          style={[styles.ring, { backgroundColor: color, borderColor: color, shadowColor: theme.shadow }]}
        >
          <Avatar id={user.id} name={user.displayName} avatarBlobId={user.avatarBlobId} size={FACE} />
        </View>
        {emoji && (
          <View style={[styles.badge, { backgroundColor: theme.background }]}>
            <Text allowFontScaling={false} style={styles.emoji}>
              {emoji}
            </Text>
          </View>
        )}
        <Tip color={color} />
      </Animated.View>
      {isLabelled && (
        <View style={[styles.label, { backgroundColor: theme.background }]}>
          <Text allowFontScaling={false} numberOfLines={1} style={[styles.name, { color: theme.text }]}>
            {firstName(user.displayName)}
          </Text>
          <Text
            allowFontScaling={false}
            numberOfLines={1}
            style={[styles.age, { color: theme.textSecondary }]}
          >
            {timeAgo(recordedAt, now)}
          </Text>
        </View>
      )}
    </View>
  );
});

const styles = StyleSheet.create({
  marker: { alignItems: "center" },
  pin: { alignItems: "center" },
  ring: { ...Shadow.soft, borderRadius: RING / 2, borderWidth: 2, padding: 2 },
  badge: {
    alignItems: "center",
    borderRadius: 11,
    height: 22,
    justifyContent: "center",
    position: "absolute",
    right: -6,
    top: -6,
    width: 22,
  },
  emoji: { fontSize: 13, lineHeight: 18 },
  label: {
    alignItems: "center",
    borderRadius: 10,
    height: LABEL.height,
    justifyContent: "center",
    marginTop: LABEL.margin,
    maxWidth: "100%",
    paddingHorizontal: 8,
  },
  name: { fontFamily: Fonts.semibold, fontSize: 12, lineHeight: 15 },
  age: { fontFamily: Fonts.medium, fontSize: 10, lineHeight: 13 },
});
