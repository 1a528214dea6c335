import { LegendList } from "@legendapp/list/react-native";
import { router, Stack, useLocalSearchParams } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useBubbleLook } from "../bubbles/bubbleLook";
import { useDbQuery } from "../db/liveQuery";
import { t, tn } from "../foundation/i18n";
import { useHiddenChats } from "../locks/chatLock";
import { Gradient } from "../platform/Gradient";
import { formatStamp } from "../ui/dates";
import { EmptyState } from "../ui/EmptyState";
import { Icon } from "../ui/Icon";
import { IconButton } from "../ui/IconButton";
import { KeyboardSpacer } from "../ui/keyboard";
import { ThemedText, ThemedView } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { BroadcastComposer } from "./BroadcastComposer";
import { type BroadcastList, type BroadcastSent, useBroadcastStore } from "./broadcastStore";
import { useListPeople } from "./listPeople";
import { stillInChats } from "./stillInChats";

/** What went to a list, and the next message to it. The answers come in each person's own chat. */
export function BroadcastScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  const list = useBroadcastStore(({ lists }) => lists.find((one) => one.id === id));
  return (
    <ThemedView style={styles.fill}>
      {list ? (
        <OpenList key={id} list={list} />
      ) : (
        <View style={styles.gone}>
          <EmptyState
            icon="megaphone-outline"
            title={t("This list is gone")}
            text={t("It was deleted on this phone.")}
          />
        </View>
      )}
      <KeyboardSpacer />
    </ThemedView>
  );
}

function OpenList({ list }: { list: BroadcastList }) {
  const { id, name } = list;
  const sentToAll = useBroadcastStore(({ sent }) => sent);
  const hiddenChats = useHiddenChats();
  const sent = useDbQuery(
    (db) =>
      stillInChats(db, sentToAll, hiddenChats)
        .filter(({ listId }) => listId === id)
        .reverse(),
    [sentToAll, hiddenChats, id],
    ["messages"],
  );
  return (
    <>
      <Stack.Screen
        options={{
          title: name,
          headerRight: () => (
            <IconButton
              icon="create-outline"
              variant="plain"
              accessibilityLabel={t("Edit list")}
              onPress={() => router.navigate({ pathname: "/broadcast/edit", params: { id } })}
            />
          ),
        }}
      />
      <LegendList
        data={sent}
        keyExtractor={(entry: BroadcastSent) => entry.id}
        renderItem={({ item }: { item: BroadcastSent }) => <SentBubble entry={item} />}
        estimatedItemSize={76}
        initialScrollAtEnd
        maintainScrollAtEnd
        keyboardDismissMode="interactive"
        style={styles.fill}
        contentContainerStyle={styles.history}
        ListHeaderComponent={<People list={list} />}
        ListEmptyComponent={
          <View style={styles.nothing}>
            <ThemedText secondary>{t("Nothing sent to this list yet.")}</ThemedText>
          </View>
        }
      />
      <BroadcastComposer list={list} />
    </>
  );
}

function People({ list }: { list: BroadcastList }) {
  const theme = useTheme();
  const people = useListPeople(list);
  const count = tn(list.userIds.length, "To 1 person", "To {count} people");
  return (
    <View style={styles.head}>
      <View style={[styles.people, { backgroundColor: theme.surface }]}>
        <Icon name="megaphone" size={16} color={theme.accent} />
        <ThemedText type="small" secondary style={styles.peopleText}>
          {`${count}: ${people}. ${t("Each gets it in your chat with them.")}`}
        </ThemedText>
      </View>
    </View>
  );
}

function SentBubble({ entry: { preview, at, chats } }: { entry: BroadcastSent }) {
  const look = useBubbleLook(true);
  return (
    <Gradient colors={look.gradient ?? [look.fill, look.fill]} style={styles.bubble}>
      <ThemedText style={{ color: look.text }}>{preview}</ThemedText>
      <ThemedText type="caption" style={[styles.stamp, { color: look.meta }]}>
        {`${formatStamp(at)} · ${tn(chats, "sent to 1 chat", "sent to {count} chats")}`}
      </ThemedText>
    </Gradient>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  gone: { flex: 1, justifyContent: "center", padding: Spacing.four },
  history: { padding: Spacing.three },
  head: { alignItems: "center", marginBottom: Spacing.three },
  people: {
    alignItems: "center",
    borderRadius: Radius.lg,
    flexDirection: "row",
    gap: Spacing.two,
    maxWidth: 520,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
  },
  peopleText: { flexShrink: 1 },
  nothing: { alignItems: "center", padding: Spacing.four },
  bubble: {
    alignSelf: "flex-end",
    borderRadius: Radius.lg,
    marginBottom: Spacing.two,
    maxWidth: "82%",
    overflow: "hidden",
    paddingHorizontal: 13,
    paddingVertical: Spacing.two,
  },
  stamp: { letterSpacing: 0, marginTop: 2, textAlign: "right" },
});
