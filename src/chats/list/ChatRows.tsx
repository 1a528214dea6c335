/*
 * Draws chats as a virtualized list and carries out what the user does with them. The rows report
 * each action by name: "more" opens the shared actions sheet, and the others run at once if they
 * are allowed. One sheet serves all rows, with the chosen chat kept here. Header and empty state
 * are part of the list, so they scroll along with it.
 */
import { LegendList } from "@legendapp/list/react-native";
import { usePathname } from "expo-router";
import { lazy, type ReactNode, useCallback, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { type ConversationSummary, conversationTitle } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { goToChat } from "../../links/goToChat";
import { RowKeys, RowsEntry } from "../../platform/RowKeys";
import { OnceWanted } from "../../ui/OnceWanted";
import { Spacing, useTheme } from "../../ui/theme";
import { useDesktop } from "../../ui/useDesktop";
import { useToday } from "../../ui/useToday";
import { ChatListItem } from "./ChatListItem";
import { AVATAR_SIZE } from "./ConversationRow";
import { allowsAction, runChatAction } from "./chatActions";
import type { RowAction } from "./rowActions";
import { useOneOpenRow } from "./useOneOpenRow";

/**
 * lazy expects a default export, so the named one is wrapped. The sheet's code is loaded only when
 * it is first drawn.
 */
const ChatActionsSheet = lazy(async () => ({
  default: (await import("./ChatActionsSheet")).ChatActionsSheet,
}));

interface ChatRowsProps {
  items: ConversationSummary[];
  usersById: ReadonlyMap<string, User>;
  /** As the list counts them for the limit. */
  pinnedCount: number;
  header?: ReactNode;
  /** In place of the rows when there are none. */
  empty?: ReactNode;
  /** Free room below the last row. */
  bottomSpace?: number;
}

/** The chats of a list, with their actions. */
export function ChatRows({ items, usersById, pinnedCount, header, empty, bottomSpace = 0 }: ChatRowsProps) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const today = useToday();
  const openChatId = useOpenChatId();
  // The chat as it was when its sheet was opened; later changes in the database do not reach this
  // copy. Null closes the sheet.
  const [chosen, setChosen] = useState<ConversationSummary | null>(null);
  const onRowOpen = useOneOpenRow();

  // In a ref, so that pinning one chat does not draw all the others again.
  const pinned = useRef(pinnedCount);
  // Renewed on each render, so that act reads the current count although it was made earlier.
  pinned.current = pinnedCount;
  // Stays the same function until meId changes. Every memoized row receives it, so a new one on
  // each render would draw them all again.
  const act = useCallback(
    (item: ConversationSummary, action: RowAction["name"]) => {
      if (action === "more") setChosen(item);
      else if (allowsAction(item, action, pinned.current)) void runChatAction(item, action, meId);
    },
    [meId],
  );

  // The values in extraData are used by the rows but are not part of the items; without them the
  // list would not know that rows need drawing again when only one of these changes. With
  // recycleItems a row is reused for another chat while scrolling, so state kept inside a row can
  // outlast its chat.
  return (
    <>
      <RowKeys style={styles.fill}>
        <LegendList
          data={items}
          keyExtractor={keyOf}
          renderItem={({ item }: { item: ConversationSummary }) => (
            <ChatListItem
              item={item}
              usersById={usersById}
              meId={meId}
              today={today}
              selected={item.conversation.id === openChatId}
              onOpen={goToChat}
              onAction={act}
              onRowOpen={onRowOpen}
            />
          )}
          extraData={[usersById, meId, today, openChatId]}
          estimatedItemSize={72}
          recycleItems
          style={styles.fill}
          contentContainerStyle={{ paddingBottom: bottomSpace }}
          ItemSeparatorComponent={Separator}
          ListHeaderComponent={
            <View>
              {header}
              {items.length > 0 ? <RowsEntry /> : empty}
            </View>
          }
        />
      </RowKeys>
      <OnceWanted isWanted={chosen !== null}>
        <ChatActionsSheet
          item={chosen}
          title={chosen ? conversationTitle(chosen.conversation, chosen.memberIds, usersById, meId) : ""}
          meId={meId}
          pinnedCount={pinnedCount}
          onClose={() => setChosen(null)}
        />
      </OnceWanted>
    </>
  );
}

/** Of the chat that stands beside the list, in wide windows. */
export function useOpenChatId(): string | null {
  const path = usePathname();
  const isDesktop = useDesktop();
  // "/chat/abc/info" gives "abc", so the row stays selected on the pages below a chat. "/chats"
  // gives null, as the pattern needs a slash after "chat".
  return isDesktop ? (/^\/chat\/([^/]+)/.exec(path)?.[1] ?? null) : null;
}

function Separator() {
  const theme = useTheme();
  return <View style={[styles.separator, { backgroundColor: theme.border }]} />;
}

function keyOf({ conversation }: ConversationSummary) {
  return conversation.id;
}

/**
 * The left margin makes the line begin beyond the avatar, so it has to follow AVATAR_SIZE.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  separator: {
    height: StyleSheet.hairlineWidth,
    marginLeft: Spacing.three + AVATAR_SIZE + 12,
    marginRight: Spacing.three,
  },
});
