/*
 * Shows the archived chats as a folder of their own, without those the user has locked. Two live
 * queries feed the shared folder screen: one for the rows, and one for how many inbox chats are
 * pinned, which the row actions need before they pin another. The screen itself only adds the
 * wording for a filled and an empty archive.
 */
import { useAuthStore } from "../../auth/authStore";
import { listConversations } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { ILLUSTRATIONS } from "../../ui/art";
import { EmptyState } from "../../ui/EmptyState";
import { ChatFolderScreen } from "./ChatFolderScreen";

export function ArchivedScreen() {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const lockedChats = usePrefsStore((prefs) => prefs.lockedChats);
  // The filter reads lockedChats from outside the query, so it stands among the dependencies;
  // without it a newly locked chat would stay visible here.
  const chats = useDbQuery(
    (db) =>
      listConversations(db, meId, "archived").filter(
        ({ conversation }) => !lockedChats.includes(conversation.id),
      ),
    [meId, lockedChats],
    ["conversations", "messages", "conversation_members"],
  );
  // Pinning brings a chat back among the others, so theirs count; the locked ones, too.
  const pinnedCount = useDbQuery(
    (db) =>
      listConversations(db, meId, "inbox").filter(({ conversation }) => conversation.pinnedAt !== null)
        .length,
    [meId],
    ["conversations"],
  );
  return (
    <ChatFolderScreen
      items={chats}
      pinnedCount={pinnedCount}
      hint={t("Archived chats stay here when new messages arrive. Swipe one to bring it back.")}
      empty={
        <EmptyState
          illustration={ILLUSTRATIONS.archive}
          title={t("Nothing archived")}
          text={t(
            "Swipe a chat to the left and tap Archive to tidy it away. It stays here, even when new messages arrive.",
          )}
        />
      }
    />
  );
}
