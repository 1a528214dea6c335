import { useMemo } from "react";
import type { MessageBubbleProps } from "../../bubbles/messageProps";
import type { MessageRow } from "../../bubbles/messageRow";
import { isNoteMessage } from "../../bubbles/notices";
import { usePrefsStore } from "../../foundation/prefs";
import { getEngine } from "../../sync/engineInUse";
import { triggerHaptic } from "../../ui/haptics";
import type { OpenChat } from "../openChat";

/** What a touch on a message does. The same functions for as long as the screen lives, or every row is drawn again. */
export function useRowHandlers(openChat: OpenChat) {
  return useMemo(() => {
    const { meId, panels } = openChat;
    return {
      onLongPress(row: MessageRow) {
        if (isNoteMessage(row.message)) return;
        triggerHaptic("selection");
        panels.setState({ actionRow: row });
      },
      onToggleSelect({ message }: MessageRow) {
        if (isNoteMessage(message)) return;
        triggerHaptic("selection");
        const selection = new Set(panels.getState().selection);
        if (!selection.delete(message.id)) selection.add(message.id);
        panels.setState({ selection: selection.size > 0 ? selection : null });
      },
      onPressReaction: (messageId: string, emoji: string) => getEngine().toggleReaction(messageId, emoji),
      /** Only ever adds: a hasty tap must not take a reaction away. */
      onDoubleTap({ message, reactions }: MessageRow) {
        const [emoji] = usePrefsStore.getState().quickReactions;
        if (!emoji) return;
        triggerHaptic("light");
        const isThere = reactions.some((reaction) => reaction.userId === meId && reaction.emoji === emoji);
        if (!isThere) getEngine().toggleReaction(message.id, emoji);
      },
      onRetry: (messageId: string) => getEngine().retryMessage(messageId),
      onPressQuote: (messageId: string) => openChat.jumpToMessage(messageId),
      onShowEdits: ({ message }: MessageRow) => panels.setState({ editHistoryId: message.id }),
      onSwipeReply({ message }: MessageRow) {
        if (!isNoteMessage(message)) openChat.setReplyTarget(message);
      },
    } satisfies Partial<MessageBubbleProps>;
  }, [openChat]);
}
