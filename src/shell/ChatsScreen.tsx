import { useEffect } from "react";
import { StyleSheet } from "react-native";
import { ChatsList } from "../chats/list/ChatsList";
import { t } from "../foundation/i18n";
import { ILLUSTRATIONS } from "../ui/art";
import { EmptyState } from "../ui/EmptyState";
import { ThemedView } from "../ui/Text";
import { useDesktop } from "../ui/useDesktop";
import { noteChatsDrawn } from "./chatsFirst";

/** On wide windows the chats have their own column, and this place waits for one of them. */
export function ChatsScreen() {
  useEffect(noteChatsDrawn, []);
  if (!useDesktop()) return <ChatsList />;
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
