/*
 * Draws who has seen a moment as a sheet with one row per viewer: avatar, name, reaction if there
 * is one, and how long ago. The parent hands in the list and a map of people, and each row gets
 * its person by looking up the viewer's userId there. Until there are rows to draw, a single
 * notice takes their place.
 */
import { ScrollView, StyleSheet, Text, View } from "react-native";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import type { MomentViewersResponse } from "../../model/moments";
import { Avatar } from "../../ui/Avatar";
import { timeAgo } from "../../ui/dates";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Fonts, Spacing } from "../../ui/theme";

export type Viewers = MomentViewersResponse["viewers"];

interface ViewersSheetProps {
  visible: boolean;
  /** Null until they have come. */
  viewers: Viewers | null;
  /**
   * A viewer can be missing here: the row then has "?" for the avatar's name and "Someone" beside
   * it.
   */
  usersById: ReadonlyMap<string, User>;
  onClose: () => void;
}

/**
 * Null and an empty list both bring the notice, in different words: null gives "Loading…", []
 * gives "Nobody yet."
 */
export function ViewersSheet({ visible, viewers, usersById, onClose }: ViewersSheetProps) {
  return (
    <BottomSheet ownScroll visible={visible} title={t("Viewed by")} onClose={onClose}>
      <SheetScroll>
        <ScrollView style={styles.list}>
          {!viewers?.length && (
            <ThemedText secondary accessibilityLiveRegion="polite" style={styles.notice}>
              {viewers ? t("Nobody yet.") : t("Loading…")}
            </ThemedText>
          )}
          {viewers?.map((viewer) => (
            <ViewerRow key={viewer.userId} viewer={viewer} user={usersById.get(viewer.userId)} />
          ))}
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

function ViewerRow({ viewer, user }: { viewer: Viewers[number]; user: User | undefined }) {
  const { userId, viewedAt, emoji } = viewer;
  return (
    <View style={styles.row}>
      <Avatar id={userId} name={user?.displayName ?? "?"} size={36} avatarBlobId={user?.avatarBlobId} />
      <ThemedText numberOfLines={1} style={styles.name}>
        {user?.displayName ?? t("Someone")}
      </ThemedText>
      {emoji && <Text style={styles.emoji}>{emoji}</Text>}
      <ThemedText type="small" secondary>
        {timeAgo(Date.parse(viewedAt))}
      </ThemedText>
    </View>
  );
}

/**
 * The list grows to 420 and scrolls from there. A long name gives way, so that emoji and time keep
 * their room.
 */
const styles = StyleSheet.create({
  list: { maxHeight: 420 },
  notice: { padding: Spacing.four, textAlign: "center" },
  row: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    paddingHorizontal: Spacing.four,
    paddingVertical: 10,
  },
  name: { flex: 1, fontFamily: Fonts.medium, minWidth: 0 },
  emoji: { fontFamily: Fonts.emoji, fontSize: 20 },
});
