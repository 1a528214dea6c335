/*
 * Lets the user pick one of several people who share a spot on the map. A tap on a row passes that
 * person's id to the owner, which decides what comes next. No choice is kept here: the rows follow
 * the members that are passed in.
 */
import { Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { t } from "../../foundation/i18n";
import { statusLine } from "../../people/status";
import { Avatar } from "../../ui/Avatar";
import { timeAgo } from "../../ui/dates";
import { ThemedText } from "../../ui/Text";
import type { FriendOnMap } from "../shareQueries";
import { CardTitle } from "./CardShell";

interface GroupCardProps {
  members: FriendOnMap[];
  now: number;
  onSelect: (userId: string) => void;
  onClose: () => void;
}

/** People so close to each other that no zoom tells them apart. */
export function GroupCard({ members, now, onSelect, onClose }: GroupCardProps) {
  // The list takes at most 35% of the window's height and scrolls beyond that. In a window 800
  // high that is 280, not quite six rows of 48, which leaves room for the map above.
  const { height } = useWindowDimensions();
  // A row shows the person's status, and the age of their position only if the status is null or
  // undefined.
  return (
    <>
      <CardTitle
        title={t("{length} people here", { length: members.length })}
        lines={[t("Right next to each other")]}
        onClose={onClose}
      />
      <ScrollView style={{ maxHeight: height * 0.35 }}>
        {members.map(({ user, location }) => (
          <Pressable
            key={user.id}
            accessibilityRole="button"
            accessibilityLabel={user.displayName}
            onPress={() => onSelect(user.id)}
            style={({ pressed }) => [styles.row, { opacity: pressed ? 0.6 : 1 }]}
          >
            <Avatar id={user.id} name={user.displayName} avatarBlobId={user.avatarBlobId} size={30} />
            <View style={styles.words}>
              <ThemedText numberOfLines={1}>{user.displayName}</ThemedText>
              <ThemedText type="small" secondary numberOfLines={1}>
                {statusLine(user, now) ?? t("Updated {value}", { value: timeAgo(location.recordedAt, now) })}
              </ThemedText>
            </View>
          </Pressable>
        ))}
      </ScrollView>
    </>
  );
}

const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: 12, minHeight: 48, paddingVertical: 4 },
  words: { flex: 1, minWidth: 0 },
});
