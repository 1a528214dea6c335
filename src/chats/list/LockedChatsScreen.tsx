/*
 * Shows the chats whose ids are in the `lockedChats` preference, but only while the lock store
 * says open. `LockedChatsScreen` chooses between the gate and the list, and it reads the store
 * through a hook, so closing the lock replaces the list with the gate while the screen stands.
 */
import { useAuthStore } from "../../auth/authStore";
import { listConversations } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { useChatLockStore } from "../../locks/chatLock";
import { LockedGate } from "../../locks/LockedGate";
import { EmptyState } from "../../ui/EmptyState";
import { ChatFolderScreen } from "./ChatFolderScreen";

/** Guards itself as well: an address can lead here past the chat list. */
export function LockedChatsScreen() {
  const isOpen = useChatLockStore((lock) => lock.open);
  // The list is a component of its own so that its query is not started before the lock is open;
  // hooks in this component would run behind the gate too.
  if (isOpen) return <LockedChats />;
  return (
    <LockedGate
      title={t("Locked chats")}
      text={t("They open with Face ID, a fingerprint or the passcode of this phone.")}
    />
  );
}

function LockedChats() {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const lockedChats = usePrefsStore((prefs) => prefs.lockedChats);
  // The lock is a preference and not a filter of the query, so all conversations are listed first
  // and then narrowed by id. `lockedChats` therefore belongs in the dependencies next to `meId`.
  const chats = useDbQuery(
    (db) =>
      listConversations(db, meId, "all").filter(({ conversation }) => lockedChats.includes(conversation.id)),
    [meId, lockedChats],
    ["conversations", "messages", "conversation_members"],
  );
  return (
    <ChatFolderScreen
      items={chats}
      // They take no places among the pinned chats of the other lists.
      pinnedCount={0}
      hint={t(
        "Locked chats stay out of the chat list and close again when you leave Tolvex. Their notifications say only “New message”.",
      )}
      empty={
        <EmptyState
          icon="lock-closed-outline"
          title={t("No locked chats")}
          text={t("Open a chat’s details and turn on Lock chat to keep it here.")}
        />
      }
    />
  );
}
