/*
 * Lists past calls by day below a header with the call links, and starts a new call when a row is
 * tapped. `useHistory` reads the calls and leaves out hidden chats, `historyItems` turns them into
 * day headings and rows, and the list recycles its views by these two types. The links are state
 * of the screen, filled by the section in the header, because their number also counts in the
 * order given to `TapPause`. Looking at the screen marks the calls as seen.
 */
import { LegendList } from "@legendapp/list/react-native";
import { useFocusEffect } from "expo-router";
import { useIsFocused } from "expo-router/react-navigation";
import { useCallback, useEffect, useMemo, useReducer, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { startCall } from "../../calls/callActions";
import type { MyCallLink } from "../../calls/myCallLinks";
import { listCallHistory, recentCallsKey } from "../../db/callQueries";
import { db } from "../../db/connection";
import { useDbQuery } from "../../db/liveQuery";
import { markCallsSeen } from "../../db/missedCalls";
import { useUsersById } from "../../db/useUsersById";
import { t } from "../../foundation/i18n";
import { useHiddenChats } from "../../locks/chatLock";
import { RowKeys, RowsEntry } from "../../platform/RowKeys";
import { ILLUSTRATIONS } from "../../ui/art";
import { EmptyState } from "../../ui/EmptyState";
import { Screen } from "../../ui/Screen";
import { TapPause } from "../../ui/TapPause";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { CallLinksSection } from "../links/CallLinksSection";
import { CallHistoryRow } from "./CallHistoryRow";
import { type CallEntry, type HistoryItem, historyItems } from "./callHistory";

/**
 * How far back `useHistory` looks for the key that tells of new calls.
 */
const DAY_MS = 24 * 60 * 60 * 1000;

/** The calls of all chats, and the links that lead into one. */
export function CallsScreen() {
  // Without an account this is an empty string, so the code below can go on comparing ids.
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const usersById = useUsersById();
  const history = useHistory();
  // Keeps the same items while history and account stay the same, so other renders don't give the
  // list new data.
  const items = useMemo(() => historyItems(history, meId), [history, meId]);
  /** They come late, and push the calls down. */
  const [links, setLinks] = useState<readonly MyCallLink[]>([]);

  // Memoized because it goes to each memoized row and into `extraData`: a new function at every
  // render would draw all visible rows again.
  const callBack = useCallback(
    ({ conversationId, conversationKind, memberIds, left, content }: CallEntry) => {
      // The other person matters in a direct chat alone; in other kinds a blocked or deleted
      // member doesn't stop the call. If the person isn't in the map, `other` is undefined and the
      // call goes ahead.
      const other =
        conversationKind === "direct" ? usersById.get(memberIds.find((id) => id !== meId) ?? "") : undefined;
      // Checked at the tap, so rows of such chats still look like the others. The new call is of
      // the same kind as the old one: a video call is answered with video.
      if (left || other?.blocked || other?.deleted) toast(t("You cannot call this chat any more"), "error");
      else void startCall(conversationId, content.kind);
    },
    [usersById, meId],
  );
  return (
    <Screen tab padded={false}>
      <RowKeys style={styles.fill}>
        <LegendList
          data={items}
          keyExtractor={({ key }: HistoryItem) => key}
          getItemType={({ type }: HistoryItem) => type}
          renderItem={({ item }: { item: HistoryItem }) =>
            item.type === "day" ? (
              <ThemedText type="caption" secondary accessibilityRole="header" style={styles.day}>
                {item.label}
              </ThemedText>
            ) : (
              <CallHistoryRow
                call={item.call}
                hasDivider={!item.isFirstOfDay}
                {...{ usersById, meId }}
                onCall={callBack}
              />
            )
          }
          extraData={[usersById, meId, callBack]}
          estimatedItemSize={68}
          recycleItems
          style={styles.fill}
          contentContainerStyle={styles.list}
          ListHeaderComponent={
            <View>
              <ThemedText type="display" accessibilityRole="header" style={styles.title}>
                {t("Calls")}
              </ThemedText>
              <CallLinksSection links={links} setLinks={setLinks} />
              {items.length > 0 ? (
                <RowsEntry />
              ) : (
                <EmptyState
                  illustration={ILLUSTRATIONS.calls}
                  title={t("No calls yet")}
                  text={t("Voice and video calls from your chats show up here. Start one from any chat.")}
                />
              )}
            </View>
          }
        />
        <TapPause order={`${links.length} ${history.length} ${history[0]?.id}`} />
      </RowKeys>
    </Screen>
  );
}

/** Reading it is costly, and messages change all the time: it is read again for new calls, and when somebody comes to look. */
function useHistory() {
  // Fixed when the screen mounts. Taken anew at each render, the time would differ every time, and
  // the query that depends on it would never settle.
  const [since] = useState(() => Date.now() - DAY_MS);
  // The cheap query of the two: it follows the messages table, and its result decides when the
  // costly one below runs again.
  const newest = useDbQuery((db) => recentCallsKey(db, since), [since], ["messages"]);
  // The count has no meaning of its own; a new number makes the costly query run again.
  const [looks, look] = useReducer((count: number) => count + 1, 0);
  // The dispatch function of a reducer stays the same between renders, so this runs once each time
  // the screen gains focus. An inline function would be a new effect at each render, and as it
  // causes a render itself, it would go round in circles.
  useFocusEffect(look);
  const isFocused = useIsFocused();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is new is seen at once
  useEffect(() => {
    // Runs on coming into view, and for calls that arrive while the screen is in view. Those that
    // arrive while it is out of focus stay unseen until it is opened.
    if (isFocused) markCallsSeen(db);
  }, [isFocused, newest]);
  // A dependency of the query below too, so the list follows as soon as a chat is hidden or shown
  // again.
  const hiddenChats = useHiddenChats();
  // "messages" is missing from the tables on purpose: `newest` stands for it. The filter runs on
  // the rows already read, so the length of the history and the empty state count visible calls
  // alone.
  return useDbQuery(
    (db) => listCallHistory(db).filter(({ conversationId }) => !hiddenChats.has(conversationId)),
    [newest, looks, hiddenChats],
    ["conversations", "conversation_members"],
  );
}

/**
 * `list` pads the end of the scrolled content, not the list itself, so rows still scroll to the
 * edge.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  list: { paddingBottom: Spacing.four },
  title: { paddingHorizontal: Spacing.four, paddingTop: Spacing.four },
  day: { paddingBottom: Spacing.one, paddingHorizontal: Spacing.four, paddingTop: Spacing.three },
});
