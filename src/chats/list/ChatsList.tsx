/*
 * Puts the main chat list together from live queries: the inbox, a summary of the archive, and
 * whether there are locked chats. Locked chats are taken out first, then the chosen filter is
 * applied, and what is left goes to the shared rows. The entries for archived and locked chats
 * stand in the header and only without a filter. For a quick start the inbox is first read with a
 * limit, which is lifted right after the first drawing.
 */
import { router } from "expo-router";
import { lazy, useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import {
  archiveSummary,
  type ConversationSummary,
  isAnyListed,
  listConversations,
} from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { useUsersById } from "../../db/useUsersById";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { useConnectionStore } from "../../sync/connectionStore";
import { ILLUSTRATIONS } from "../../ui/art";
import { Button } from "../../ui/Button";
import { SkeletonRow } from "../../ui/controls/Skeleton";
import { EmptyState } from "../../ui/EmptyState";
import { OnceWanted } from "../../ui/OnceWanted";
import { Spacing } from "../../ui/theme";
import { useDesktop } from "../../ui/useDesktop";
import { ChatFilterChips, FilterEmpty } from "./ChatFilterChips";
import { ChatRows, useOpenChatId } from "./ChatRows";
import { ArchivedEntry, ChatListCards, LockedEntry } from "./ChatsListHeader";
import { ConnectionBanner } from "./ConnectionBanner";
import { type ChatFilter, filterChats } from "./filterChats";
import { isUnread } from "./isUnread";
import { useDesktopShortcuts } from "./useDesktopShortcuts";

/**
 * Loaded when somebody first wants to invite, so it does not weigh on the start of the app.
 */
const InviteSheet = lazy(async () => ({
  default: (await import("../../auth/invites/InviteSheet")).InviteSheet,
}));

/** What somebody has begun to write lies in "kv". */
const CHAT_TABLES = [
  ...(["conversations", "messages", "conversation_members"] as const),
  ...(["scheduled_messages", "live_shares", "kv"] as const),
];

/** The chats tab's body, and the sidebar of wide windows. */
export function ChatsList() {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const limit = useFirstLimit();
  // The limit applies before locked chats are taken out, so the first drawing may have fewer rows:
  // with 2 locked among the first 30, it has 28.
  const inbox = useDbQuery((db) => listConversations(db, meId, "inbox", limit), [meId, limit], CHAT_TABLES);
  const archive = useDbQuery((db) => archiveSummary(db, meId), [meId], CHAT_TABLES);
  const usersById = useUsersById();
  const lockedChats = usePrefsStore((prefs) => prefs.lockedChats);
  // A group that its owner left or was removed from stays locked.
  const hasLocked = useDbQuery((db) => isAnyListed(db, lockedChats), [lockedChats], CHAT_TABLES);
  const isDesktop = useDesktop();
  const openChatId = useOpenChatId();
  const [filter, setFilter] = useState<ChatFilter>("all");
  const [isInviting, setInviting] = useState(false);

  const isLocked = ({ conversation }: ConversationSummary) => lockedChats.includes(conversation.id);
  // Locked chats remain in inbox, because the entry for them needs to know whether one of them is
  // unread.
  const chats = inbox.filter((item) => !isLocked(item));
  // Gets the open chat as well as the filter, since opening a chat can change whether it matches,
  // as with unread ones.
  const rows = filterChats(chats, filter, openChatId);
  // A hook has to run on every render, so narrow windows pass null in place of leaving the call
  // out. The ids are in the order of the rows on screen.
  useDesktopShortcuts(isDesktop ? rows.map(({ conversation }) => conversation.id) : null);

  // The pinned chats are counted before the filter, so choosing "unread" does not lower their
  // number. The chips stay while a filter is on, even without any chats, or there would be no way
  // back to "all". When all chats are archived, the entry for the archive stands alone and nobody
  // is told that there are no chats.
  return (
    <View style={styles.fill}>
      <ConnectionBanner />
      <ChatRows
        items={rows}
        usersById={usersById}
        pinnedCount={chats.filter(({ conversation }) => conversation.pinnedAt !== null).length}
        header={
          <>
            <ChatListCards meId={meId} usersById={usersById} />
            {(chats.length > 0 || filter !== "all") && (
              <ChatFilterChips value={filter} onChange={setFilter} />
            )}
            {filter === "all" && archive.count > 0 && <ArchivedEntry {...archive} />}
            {filter === "all" && hasLocked && (
              <LockedEntry isUnread={inbox.some((item) => isLocked(item) && isUnread(item))} />
            )}
          </>
        }
        empty={
          filter === "all" ? (
            archive.count === 0 && <NoChats onInvite={() => setInviting(true)} />
          ) : (
            <FilterEmpty filter={filter} desktop={isDesktop} />
          )
        }
      />
      <OnceWanted isWanted={isInviting}>
        <InviteSheet visible={isInviting} onClose={() => setInviting(false)} />
      </OnceWanted>
    </View>
  );
}

/** More than any screen shows. */
const FIRST_CHATS = 30;

/** The first screenful is drawn before the other chats are read: a thousand of them take a moment. */
function useFirstLimit(): number | null {
  // Null means no limit.
  const [limit, setLimit] = useState<number | null>(FIRST_CHATS);
  useEffect(() => {
    // Without a delay the timer fires as soon as the running work is done, which lets the first
    // rows be drawn before the larger query blocks.
    const timer = setTimeout(() => setLimit(null));
    // If the list goes away before that, the state is not set any more.
    return () => clearTimeout(timer);
  }, []);
  return limit;
}

function NoChats({ onInvite }: { onInvite: () => void }) {
  // While the app connects or syncs, an empty list may only mean that the chats have not arrived
  // yet, so placeholders are shown and not the invitation to start one.
  const isLoading = useConnectionStore(({ state }) => state === "connecting" || state === "syncing");
  if (isLoading) return [1, 2, 3, 4, 5, 6].map((place) => <SkeletonRow key={place} />);
  return (
    <EmptyState
      illustration={ILLUSTRATIONS.chats}
      title={t("No chats yet")}
      text={t("Start a conversation with a friend, create a group, or bring someone new in.")}
      action={
        <View style={styles.buttons}>
          <Button title={t("New chat")} onPress={() => router.navigate("/chat/new")} />
          <Button title={t("Invite friends")} variant="secondary" onPress={onInvite} />
        </View>
      }
    />
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two, justifyContent: "center" },
});
