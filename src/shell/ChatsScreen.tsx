import { useEffect } from "react";
import { StyleSheet } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { ChatsList } from "../chats/list/ChatsList";
import { listConversations } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { ILLUSTRATIONS } from "../ui/art";
import { EmptyState } from "../ui/EmptyState";
import { ThemedView } from "../ui/Text";
import { useDesktop } from "../ui/useDesktop";
import { noteChatsDrawn } from "./chatsFirst";

/** On wide windows the chats have their own column, and this place waits for one of them. */
export function ChatsScreen() {
  useEffect(noteChatsDrawn, []);
  return useDesktop() ? <NoChatOpen /> : <ChatsList />;
}

function NoChatOpen() {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const hasChats = useDbQuery(
    (db) => listConversations(db, meId, "all", 1).length > 0,
    [meId],
    ["conversations", "messages"],
  );
  // Their column has the invitation to a first one.
  if (!hasChats) return <ThemedView style={styles.center} />;
  return (
    <ThemedView style={styles.center}>
      <EmptyState
        illustration={ILLUSTRATIONS.chats}
        title={t("Pick a chat")}
        text={t("Your chats are on the left. They are end-to-end encrypted here too.")}
      />
    </ThemedView>
  );
}

const styles = StyleSheet.create({ center: { flex: 1, justifyContent: "center" } });
