/*
 * Shows a bar over a chat that tells who shares their location there, and opens the chat's map
 * when pressed. The sharers are read live from the database and split into the user and the
 * others. That split decides the pictures, the main line and the detail below it. With nobody
 * sharing, nothing is drawn.
 */
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { TopBar } from "../../ui/TopBar";
import { Spacing, useTheme } from "../../ui/theme";
import { useNow } from "../../ui/useNow";
import { type Sharer, sharersIn } from "../shareQueries";
import { shareTimeLeft } from "../sharing/liveSharing";
import { AvatarStack } from "./AvatarStack";
import { LiveDot } from "./LiveDot";
import { firstName, othersText } from "./sharerNames";

interface LiveBannerProps {
  conversationId: string;
  meId: string;
}

/** Above a chat while anybody shares there. Leads to the map. */
export function LiveBanner({ conversationId, meId }: LiveBannerProps) {
  const theme = useTheme();
  const now = useNow();
  // The time is an input of the query, so the list is read again as it passes, even without a
  // write to the tables.
  const sharers = useDbQuery(
    (db) => sharersIn(db, conversationId, now),
    [conversationId, now],
    ["own_shares", "live_shares", "users"],
  );
  // Has to come after the hooks, which must run in the same order at each render.
  if (sharers.length === 0) return null;
  const own = sharers.find(({ user }) => user.id === meId);
  const others = sharers.filter(({ user }) => user.id !== meId);
  const label = mainLine(own !== undefined, others);
  // The time left is that of the user's own share, so it appears only while they share alone.
  const detail = own && others.length === 0 ? shareTimeLeft(own.share.expiresAt, now) : t("Tap to see where");
  return (
    <TopBar>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("{label}. Open the map", { label })}
        scaleTo={1}
        onPress={() => router.navigate({ pathname: "/chat/[id]/map", params: { id: conversationId } })}
        style={styles.bar}
      >
        <LiveDot size={9} />
        {others.length > 0 && <AvatarStack users={others.map(({ user }) => user)} size={20} />}
        <View style={styles.lines}>
          <ThemedText type="bodyStrong" numberOfLines={1} style={styles.title}>
            {label}
          </ThemedText>
          <ThemedText type="small" secondary numberOfLines={1}>
            {detail}
          </ThemedText>
        </View>
        <ThemedText type="bodyStrong" style={[styles.title, { color: theme.accent }]}>
          {t("Map")}
        </ThemedText>
      </PressableScale>
    </TopBar>
  );
}

/**
 * One other person is called by their first name, more are counted: with three it reads "You and 3
 * others are sharing live". If the user doesn't share, othersText gets at least one sharer, since
 * the banner returns early for an empty list.
 */
function mainLine(isMine: boolean, others: Sharer[]): string {
  if (!isMine) return othersText(others);
  if (others.length === 0) return t("You are sharing your live location");
  const value =
    others.length === 1
      ? firstName(others[0].user.displayName)
      : t("{length} others", { length: others.length });
  return t("You and {value} are sharing live", { value });
}

const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    flexDirection: "row",
    gap: 10,
    minHeight: 52,
    outlineOffset: -2,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
  },
  lines: { flex: 1, minWidth: 0 },
  title: { fontSize: 14, lineHeight: 19 },
});
