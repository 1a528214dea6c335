/*
 * Links a community and its groups from within their chats. The open conversation gives the
 * community's id, a live query finds its row, and the bar leads to its page. Chats outside a
 * community get no bar.
 */
import { router } from "expo-router";
import { StyleSheet } from "react-native";
import { getConversation } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { useHiddenChats } from "../../locks/chatLock";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { useChatFacts } from "../chatControls";

/** Leads from a community's chat to its groups, and from each of those to the community. */
export function CommunityBar() {
  const theme = useTheme();
  const { conversation } = useChatFacts();
  const isCommunity = conversation?.community ?? false;
  // The community's own chat is the community, so its id is used; a group points to it with
  // communityId.
  const communityId = isCommunity ? conversation?.id : conversation?.communityId;
  // Without an id nothing is looked up and no table is named to watch.
  const community = useDbQuery(
    (db) => (communityId ? getConversation(db, communityId) : undefined),
    [communityId],
    communityId ? ["conversations"] : [],
  );
  // A hidden community must not show its name in the chats of its groups.
  const isHidden = useHiddenChats().has(communityId ?? "");
  // Someone who left the community loses the bar in its groups, but keeps it in the community's
  // own chat.
  if (!community || isHidden || (community.left && !isCommunity)) return null;
  return (
    <PressableScale
      accessibilityRole="button"
      onPress={() => router.navigate({ pathname: "/community/[id]", params: { id: community.id } })}
      scaleTo={0.99}
      style={[styles.bar, { backgroundColor: theme.surface, borderColor: theme.border }]}
    >
      <Icon name="people" size={16} color={theme.accent} />
      <ThemedText type="small" numberOfLines={1} style={styles.text}>
        {isCommunity
          ? t("Groups in this community")
          : t("Part of {name}", { name: community.name ?? t("a community") })}
      </ThemedText>
      <Icon name="chevron-forward" size={16} color={theme.textTertiary} />
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    borderBottomWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: Spacing.two,
    minHeight: 44,
    outlineOffset: -2,
    paddingHorizontal: Spacing.three,
  },
  text: { flex: 1 },
});
