/*
 * Draws several faces as one bubble on a tip, both in the background color so that they look like
 * one shape. It is memoized on the identity of `users`: a new array draws it again, even with the
 * same faces.
 */
import { memo } from "react";
import { StyleSheet, View } from "react-native";
import { useTheme } from "../../ui/theme";
import { AvatarStack, type Face } from "../live/AvatarStack";
import { Tip } from "./Tip";

/** Friends whose own markers would cover each other. */
export const GroupMarker = memo(function GroupMarker({ users }: { users: Face[] }) {
  const theme = useTheme();
  return (
    <View style={styles.marker}>
      <View style={[styles.bubble, { backgroundColor: theme.background }]}>
        <AvatarStack users={users} size={30} />
      </View>
      <Tip color={theme.background} />
    </View>
  );
});

const styles = StyleSheet.create({
  marker: { alignItems: "center" },
  bubble: { borderRadius: 20, padding: 2 },
});
