/*
 * Offers the actions for one chat in a bottom sheet, which can turn into a choice of how long to
 * mute. The caller opens it by passing an item and closes it by passing null, while a copy in
 * state keeps the content steady during the closing. Each action closes the sheet first and then
 * works on its own, so failures of muting and deleting are told in a toast and not in the sheet.
 * Deleting also waits for the sheet to go and asks for confirmation.
 */
import { router } from "expo-router";
import { useState } from "react";
import { notifyLevelNow } from "../../db/chatNotifications";
import type { ConversationSummary } from "../../db/conversationQueries";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { isChatInFront } from "../../links/goToChat";
import type { NotifyLevel } from "../../model/enumerations";
import { Icon, type IconName } from "../../ui/Icon";
import { BottomSheet, SheetRow } from "../../ui/Sheet";
import { whenSheetsSettled } from "../../ui/sheets";
import { useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { clearChat } from "../clearChat";
import { confirmDeletion } from "../confirmDeletion";
import { MuteOptions } from "../MuteOptions";
import { setChatNotifications } from "../notificationLevels";
import { allowsAction, type ChatAction, runChatAction } from "./chatActions";
import { isUnread } from "./isUnread";

interface ChatActionsSheetProps {
  /** The sheet is open while there is one. */
  item: ConversationSummary | null;
  /** Of the chat. */
  title: string;
  meId: string;
  /**
   * Handed to allowsAction when an action is picked.
   */
  pinnedCount: number;
  onClose: () => void;
}

/** Everything that a chat list can do with one of its chats. */
export function ChatActionsSheet({ item, title, ...rest }: ChatActionsSheetProps) {
  // While it closes, the sheet still shows the chat it was open for.
  const [shown, setShown] = useState({ item, title, isMuting: false });
  // The item of the last render. Comparing with it finds a change while rendering, so React draws
  // again with the new content before the old one is seen.
  const [given, setGiven] = useState(item);
  if (item !== given) {
    setGiven(item);
    // Skipped when the item becomes null, which keeps the old content for the closing. A new item
    // starts at the actions again, even if the sheet was last left at the mute options.
    if (item) setShown({ item, title, isMuting: false });
  }

  const { onClose, meId } = rest;
  return (
    <BottomSheet
      visible={item !== null}
      onClose={onClose}
      title={shown.isMuting ? t("Notifications") : shown.title}
    >
      {shown.item && shown.isMuting && (
        <MuteOptions
          current={levelOf(shown.item)}
          onPick={(level, hours) => {
            onClose();
            // onClose has only asked for a new state, so item still holds the chat of this render.
            // It is null if the pick comes while the sheet is already closing, and then nothing is
            // changed.
            if (item) void setLevel(item, level, hours, meId);
          }}
        />
      )}
      {shown.item && !shown.isMuting && (
        <Actions
          {...rest}
          item={shown.item}
          title={shown.title}
          onMute={() => setShown({ ...shown, isMuting: true })}
        />
      )}
    </BottomSheet>
  );
}

/**
 * Narrows the item: the actions are drawn only when there is a chat to show.
 */
interface ActionsProps extends ChatActionsSheetProps {
  item: ConversationSummary;
  onMute: () => void;
}

function Actions({ item, title, meId, pinnedCount, onClose, onMute }: ActionsProps) {
  const theme = useTheme();
  const { id, kind, pinnedAt, archivedAt, favoriteAt } = item.conversation;
  const isHeard = levelOf(item) === "all";

  // A plain function and not a component, so the rows keep their identity although it is made anew
  // on each render.
  const row = (icon: IconName, label: string, onPress: () => void) => (
    <SheetRow
      icon={<Icon name={icon} size={22} color={theme.textSecondary} />}
      label={label}
      onPress={onPress}
    />
  );
  // Makes the handler for a row. Both labels of a pair use the same action, such as "pin" for
  // pinning and unpinning, so the direction is not passed on here.
  const run = (action: ChatAction) => () => {
    onClose();
    if (allowsAction(item, action, pinnedCount)) void runChatAction(item, action, meId);
  };
  // Unmuting needs no further choice: it sets the level "all" without an end, while muting first
  // switches the sheet to its options.
  const unmute = () => {
    onClose();
    void setLevel(item, "all", null, meId);
  };
  const showDetails = () => {
    onClose();
    router.navigate({ pathname: "/chat/[id]/info", params: { id } });
  };
  return (
    <>
      {pinnedAt === null
        ? row("pin", t("Pin to the top"), run("pin"))
        : row("pin-outline", t("Unpin"), run("pin"))}
      {isUnread(item)
        ? row("checkmark-done-outline", t("Mark as read"), run("unread"))
        : row("mail-unread-outline", t("Mark as unread"), run("unread"))}
      {isHeard
        ? row("notifications-off-outline", t("Mute notifications"), onMute)
        : row("notifications-outline", t("Unmute notifications"), unmute)}
      {archivedAt === null
        ? row("archive-outline", t("Archive"), run("archive"))
        : row("arrow-undo-outline", t("Unarchive"), run("archive"))}
      {favoriteAt === null
        ? row("heart-outline", t("Add to Favorites"), run("favorite"))
        : row("heart-dislike-outline", t("Remove from Favorites"), run("favorite"))}
      {row("information-circle-outline", t("Chat details"), showDetails)}
      {kind === "direct" && (
        <SheetRow
          icon={<Icon name="trash-outline" size={22} color={theme.danger} />}
          label={t("Delete chat")}
          destructive
          onPress={() => {
            onClose();
            void deleteChat(item, title, meId);
          }}
        />
      )}
    </>
  );
}

/**
 * Asks for the level that holds now and not just the stored one, as a mute can be set for a number
 * of hours.
 */
function levelOf({ conversation }: ConversationSummary): NotifyLevel {
  return notifyLevelNow(conversation, conversation.notifyLevel);
}

/**
 * Catches its own errors, because its callers do not wait for it.
 */
async function setLevel(item: ConversationSummary, level: NotifyLevel, hours: number | null, meId: string) {
  try {
    await setChatNotifications(item.conversation.id, level, hours, meId);
  } catch (error) {
    toast(errorMessage(error), "error");
  }
}

async function deleteChat({ conversation }: ConversationSummary, name: string, meId: string) {
  // The caller has only just begun to close the sheet, and the question should not come up while
  // that goes on.
  await whenSheetsSettled();
  if (!(await confirmDeletion(conversation, name))) return;
  // Leaves the chat before it is emptied, so the user does not stay in a chat that is going away.
  // If clearing then fails, the chat is closed all the same and the toast tells why.
  if (isChatInFront(conversation.id)) router.dismissTo("/chats"); // beside the list, in wide windows
  try {
    // The last argument takes the chat off the lists too, and does not merely empty it.
    await clearChat(conversation.id, meId, true);
    toast(t("Chat deleted"), "success");
  } catch (error) {
    toast(errorMessage(error), "error");
  }
}
