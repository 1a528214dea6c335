/*
 * Joins a chat from the database with its live state, namely typing, calls and the draft, and
 * draws it as a row that can be swiped. Swipes, long presses and accessibility actions all end in
 * the one onAction callback with the name of the action. The row is memoized, so the caller should
 * pass the same callbacks each time; each store is read through a narrow selector for the same
 * reason.
 */
import { memo, useContext } from "react";
import { selectOngoing, useCallStore } from "../../calls/callStore";
import { type ConversationSummary, conversationTitle } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { ScreenShown } from "../../db/screenShown";
import { useDraftStore } from "../../sync/drafts";
import { useTypingStore } from "../../sync/typing";
import { ConversationRow } from "./ConversationRow";
import { type RowAction, rowActions } from "./rowActions";
import { SwipeableChat } from "./SwipeableChat";
import type { RowHandle } from "./useOneOpenRow";

interface ChatListItemProps {
  item: ConversationSummary;
  usersById: ReadonlyMap<string, User>;
  meId: string;
  /** YYYY-MM-DD. */
  today: string;
  /** Open beside the list, in wide windows. */
  selected: boolean;
  onOpen: (chatId: string) => void;
  onAction: (item: ConversationSummary, action: RowAction["name"]) => void;
  onRowOpen: (row: RowHandle) => void;
}

/** One chat of a list, with what goes on in it now and every way to its actions. */
export const ChatListItem = memo(function ChatListItem({
  item,
  usersById,
  meId,
  today,
  selected,
  onOpen,
  onAction,
  onRowOpen,
}: ChatListItemProps) {
  const { conversation, memberIds } = item;
  const { id } = conversation;
  // Selects a boolean, so a second person who starts typing does not draw the row again.
  const isTyping = useTypingStore((store) => store.typingIn(id).length > 0);
  const call = useCallStore((store) => selectOngoing(id)(store)?.state);
  // While the chat is open, its draft changes with every letter.
  const isListShown = useContext(ScreenShown);
  // Beside the list the chat counts as open when selected; on narrow screens, when the list itself
  // is covered.
  const isOpen = selected || !isListShown;
  // Null while open, whatever is typed, so the store causes no redraw. A draft of nothing but
  // spaces becomes null too and is not shown as one.
  const draft = useDraftStore((store) => (isOpen ? null : store.byConversation[id]?.text.trim() || null));

  const run = (action: RowAction["name"]) => onAction(item, action);
  return (
    <SwipeableChat item={item} onAction={run} onOpen={onRowOpen}>
      <ConversationRow
        item={item}
        title={conversationTitle(conversation, memberIds, usersById, meId)}
        usersById={usersById}
        meId={meId}
        today={today}
        typing={isTyping}
        draft={draft}
        call={call}
        selected={selected}
        accessibilityActions={rowActions(item)}
        onAccessibilityAction={({ nativeEvent }) => run(nativeEvent.actionName as RowAction["name"])}
        onPress={() => onOpen(id)}
        onLongPress={() => run("more")}
      />
    </SwipeableChat>
  );
});
