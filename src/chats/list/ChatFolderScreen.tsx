/*
 * Lays out a page for a set of chats that the caller has already picked, with the usual rows and
 * actions. The hint is drawn only above existing chats and the empty element only without them, so
 * the two never show together.
 */
import type { ReactNode } from "react";
import { StyleSheet } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { ConversationSummary } from "../../db/conversationQueries";
import { useUsersById } from "../../db/useUsersById";
import { NavigationBarScrim } from "../../ui/NavigationBarScrim";
import { ThemedText, ThemedView } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { ChatRows } from "./ChatRows";

interface ChatFolderScreenProps {
  items: ConversationSummary[];
  /**
   * Counts pinned chats for the row actions, which need not be among the items: the archive passes
   * the number from the inbox.
   */
  pinnedCount: number;
  /** Above the chats, when there are any. */
  hint: string;
  empty: ReactNode;
}

/** A page of chats that are kept apart from the others. */
export function ChatFolderScreen({ items, pinnedCount, hint, empty }: ChatFolderScreenProps) {
  // Added to the space below the rows, so the last one can be scrolled clear of the system's
  // navigation bar.
  const { bottom } = useSafeAreaInsets();
  return (
    <ThemedView style={styles.fill}>
      <ChatRows
        items={items}
        usersById={useUsersById()}
        pinnedCount={pinnedCount}
        header={
          items.length > 0 ? (
            <ThemedText type="small" secondary style={styles.hint}>
              {hint}
            </ThemedText>
          ) : null
        }
        empty={empty}
        bottomSpace={bottom + Spacing.three}
      />
      <NavigationBarScrim />
    </ThemedView>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  hint: { paddingHorizontal: Spacing.four, paddingVertical: Spacing.two, textAlign: "center" },
});
