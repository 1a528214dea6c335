/*
 * Offers the people known to the page who aren't in the chat yet, and adds the one who is tapped.
 * Whether the sheet is visible is decided by the page's shared sheet state, so closing means
 * setting that to null. The switch above the list decides whether the new member also gets recent
 * messages, and its value is read at the moment of the tap.
 */
import { useState } from "react";
import { FlatList, StyleSheet, View } from "react-native";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { Avatar } from "../ui/Avatar";
import { Divider } from "../ui/controls/Divider";
import { Toggle } from "../ui/controls/Toggle";
import { BottomSheet, SheetRow, SheetScroll } from "../ui/Sheet";
import { TapPause } from "../ui/TapPause";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { useInfoPage } from "./infoPage";

export function AddMemberSheet() {
  const { chat, meId, currentMembers, usersById, sheet, show, save } = useInfoPage();
  // On at first. It lives outside the sheet's visibility, so a changed choice stays for the next
  // opening while this component is mounted.
  const [sharesHistory, setSharesHistory] = useState(true);

  // A set, since it is asked once for each known person.
  const memberIds = new Set(currentMembers.map(({ userId }) => userId));
  // The person's own id is checked apart from the members, so they are left out even if
  // currentMembers doesn't hold them. With nobody left, the list shows its empty text.
  const candidates = [...usersById.values()].filter(
    ({ id, deleted }) => id !== meId && !deleted && !memberIds.has(id),
  );
  // The sheet closes without waiting for the request, which goes on through the page's save. One
  // tap adds one person, so the list of ids that is sent has a single entry.
  const add = (userId: string) => {
    show(null);
    void save(() => api.conversations.addMembers(chat.id, [userId], sharesHistory));
  };
  return (
    <BottomSheet
      ownScroll
      visible={sheet?.name === "addMember"}
      title={t("Add member")}
      onClose={() => show(null)}
    >
      <View style={styles.history}>
        <View style={styles.words}>
          <ThemedText>{t("Share recent messages")}</ThemedText>
          <ThemedText type="small" secondary>
            {t(
              "Up to {SHARED_HISTORY_MESSAGES} messages from the last {SHARED_HISTORY_DAYS} days. Everyone here sees that you shared them.",
              LIMITS,
            )}
          </ThemedText>
        </View>
        <Toggle
          accessibilityLabel={t("Share recent messages")}
          value={sharesHistory}
          onValueChange={setSharesHistory}
        />
      </View>
      <Divider />
      <SheetScroll>
        <FlatList
          data={candidates}
          keyExtractor={({ id }) => id}
          renderItem={({ item: { id, displayName, avatarBlobId } }) => (
            <SheetRow
              icon={<Avatar id={id} name={displayName} size={32} avatarBlobId={avatarBlobId} />}
              label={displayName}
              maxLines={1}
              onPress={() => add(id)}
            />
          )}
          ListEmptyComponent={
            <ThemedText secondary style={styles.nobody}>
              {t("Everyone is already here.")}
            </ThemedText>
          }
          style={styles.list}
        />
      </SheetScroll>
      <TapPause order={candidates.map(({ id }) => id).join()} />
    </BottomSheet>
  );
}

/**
 * The list is at most 420 high and scrolls beyond that. The history switch is outside it and
 * doesn't scroll away with the rows.
 */
const styles = StyleSheet.create({
  history: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.three,
    paddingBottom: Spacing.three,
    paddingHorizontal: Spacing.four,
  },
  words: { flex: 1 },
  list: { maxHeight: 420 },
  nobody: { padding: Spacing.four, textAlign: "center" },
});
