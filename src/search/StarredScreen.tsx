/*
 * Shows starred messages as a list, for a single chat when the route carries a conversationId and
 * across chats when it doesn't. The single-chat form is wrapped in that chat's lock; both forms
 * also leave out messages from hidden chats. One query reads the messages, the chat ids found in
 * them feed a second query for titles, and each row gets its sender and chat title looked up from
 * those results.
 */
import { LegendList } from "@legendapp/list/react-native";
import { Stack, useLocalSearchParams } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useAuthStore } from "../auth/authStore";
import { chatTitles } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { listStarred, type Message } from "../db/messageQueries";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";
import { useHiddenChats } from "../locks/chatLock";
import { BehindChatLock } from "../locks/LockedGate";
import { RowKeys, RowsEntry } from "../platform/RowKeys";
import { Divider } from "../ui/controls/Divider";
import { EmptyState } from "../ui/EmptyState";
import { ListPage } from "../ui/ListPage";
import { Spacing } from "../ui/theme";
import { STARRED_TEXT_START, StarredMessage } from "./StarredMessage";

/** The messages that I have starred, in all chats or in one. */
export function StarredScreen() {
  const { conversationId } = useLocalSearchParams<{ conversationId?: string }>();
  // Without an id there is no one chat whose lock could cover the screen, so here only the filter
  // in StarredList keeps hidden chats out.
  if (!conversationId) return <StarredList />;
  return (
    <BehindChatLock conversationId={conversationId}>
      {/* Again, since a closed lock puts another title there. */}
      <Stack.Screen options={{ title: t("Starred") }} />
      <StarredList conversationId={conversationId} />
    </BehindChatLock>
  );
}

function StarredList({ conversationId }: { conversationId?: string }) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const usersById = useUsersById();
  const hiddenChats = useHiddenChats();
  // The callback reads hiddenChats, so it has to be among the dependencies: hiding or revealing a
  // chat then runs the filter again.
  const starred = useDbQuery(
    (db) => listStarred(db, conversationId).filter((message) => !hiddenChats.has(message.conversationId)),
    [conversationId, hiddenChats],
    ["messages"],
  );
  // Joined into a string so that the dependency below compares by value; a fresh array would
  // differ on each render. Messages from chats a, b, a give "a,b", and starring one more in b
  // leaves it unchanged. In a single chat the rows show no title, so no ids are gathered.
  const chatIds = conversationId ? "" : [...new Set(starred.map((message) => message.conversationId))].join();
  const titles = useDbQuery(
    (db) => chatTitles(db, chatIds.split(","), usersById, meId),
    [chatIds, usersById, meId],
    ["conversations", "conversation_members"],
  );
  const { bottom } = useSafeAreaInsets();
  // Rows also depend on users, titles and meId, which are not part of data; extraData makes the
  // list draw them again when one of these changes. A chat without a title yet falls back to
  // "Chat", while null tells the row to show no chat.
  return (
    <ListPage>
      <RowKeys style={styles.fill}>
        <LegendList
          data={starred}
          keyExtractor={({ id }: Message) => id}
          renderItem={({ item }: { item: Message }) => (
            <StarredMessage
              message={item}
              sender={usersById.get(item.senderId)}
              isMine={item.senderId === meId}
              chat={conversationId ? null : (titles.get(item.conversationId) ?? t("Chat"))}
            />
          )}
          extraData={[usersById, titles, meId]}
          estimatedItemSize={72}
          recycleItems
          style={styles.fill}
          contentContainerStyle={{ paddingBottom: bottom + Spacing.three }}
          ItemSeparatorComponent={Separator}
          ListHeaderComponent={starred.length > 0 ? <RowsEntry /> : null}
          ListEmptyComponent={
            <View style={styles.empty}>
              <EmptyState
                icon="star-outline"
                title={t("Nothing starred yet")}
                text={t("Hold any message and tap Star to keep it here. Only you see your stars.")}
              />
            </View>
          }
        />
      </RowKeys>
    </ListPage>
  );
}

/**
 * Declared at module level so that the list gets the same component type on each render and
 * needn't remount its separators.
 */
function Separator() {
  return <Divider inset={STARRED_TEXT_START} />;
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  empty: { paddingTop: Spacing.six },
});
