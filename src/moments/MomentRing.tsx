/*
 * Draws a picture in a ring by laying three circles on one centre: the ring's colour at the back,
 * a disc in the page's background over it, the picture on top. The ring is what the disc leaves
 * uncovered of the back circle. That one is a plain border once everything is seen, and a gradient
 * before.
 */
import { LinearGradient } from "expo-linear-gradient";
import { StyleSheet, View } from "react-native";
import type { User } from "../db/peopleQueries";
import { Avatar } from "../ui/Avatar";
import { Brand, useTheme } from "../ui/theme";

interface MomentRingProps {
  user: User | undefined;
  userId: string;
  /**
   * Wins over close: the green colours are looked at only while this is false.
   */
  seen: boolean;
  /** Something in it is for close friends and not seen yet. */
  close?: boolean;
  size?: number;
}

export const RING_WIDTH = 2;
const CLOSE_FRIENDS_RING = ["#0E8F5B", "#1FA971", "#7BE0A8"] as const;

/** Somebody's picture, in a ring that shines while there is something new. */
export function MomentRing({ user, userId, seen, close = false, size = 60 }: MomentRingProps) {
  const theme = useTheme();
  // Each side gets two ring widths, one for the ring and one for the gap inside it. A picture of
  // 60 gives 68 outside and a disc of 64, so ring and gap are both 2 wide.
  const outer = circle(size + 4 * RING_WIDTH);
  return (
    <View style={[outer, styles.middle]}>
      {seen ? (
        <View
          style={[StyleSheet.absoluteFill, outer, { borderColor: theme.border, borderWidth: RING_WIDTH }]}
        />
      ) : (
        <LinearGradient
          colors={close ? CLOSE_FRIENDS_RING : Brand.ring}
          start={{ x: 0, y: 1 }}
          end={{ x: 1, y: 0 }}
          style={[StyleSheet.absoluteFill, outer]}
        />
      )}
      <View style={[circle(size + 2 * RING_WIDTH), styles.middle, { backgroundColor: theme.background }]}>
        <Avatar id={userId} name={user?.displayName ?? "?"} size={size} avatarBlobId={user?.avatarBlobId} />
      </View>
    </View>
  );
}

function circle(size: number) {
  return { borderRadius: size / 2, height: size, width: size };
}

const styles = StyleSheet.create({ middle: { alignItems: "center", justifyContent: "center" } });
