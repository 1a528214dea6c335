/*
 * Builds the functions that message rows call on taps, presses and swipes. Depending on the
 * gesture, they change the chat's panels, pass reactions, votes and retries to the sync engine, or
 * open another screen. Notices are turned away where a row would be acted on, selected or replied
 * to. What can change meanwhile, such as the selection or the quick reactions, is read at the
 * moment of the tap, so the functions don't go stale although they are made once per `controls`.
 */
import { router } from "expo-router";
import { useMemo } from "react";
import type { MessageBubbleProps, MessageHandlers } from "../../bubbles/messageProps";
import type { MessageRow } from "../../bubbles/messageRow";
import { isNoteMessage } from "../../bubbles/notices";
import { db } from "../../db/connection";
import { usePrefsStore } from "../../foundation/prefs";
import { POLL_VOTE_PREFIX, RSVP_PREFIX } from "../../model/answerReactions";
import { pollVoteKey, rsvpKey } from "../../model/contentRules";
import { getEngine } from "../../sync/engineInUse";
import { picksSeveral, quizAnswer } from "../../sync/polls";
import { triggerHaptic } from "../../ui/haptics";
import { isTappedAgain } from "../../ui/isTappedAgain";
import type { ChatControls } from "../chatControls";
import { createSendGuard } from "../security/sendGuard";

type RowHandlers = MessageHandlers & Required<Pick<MessageBubbleProps, "onDoubleTap" | "onSwipeReply">>;

/** The same functions for as long as the screen lives, or every row is drawn again. */
export function useRowHandlers(controls: ChatControls): RowHandlers {
  return useMemo(() => {
    const { meId, panels } = controls;
    const guard = createSendGuard(db, controls);
    return {
      onLongPress(row: MessageRow) {
        if (isNoteMessage(row.message)) return;
        triggerHaptic("selection");
        panels.setState({ actionRow: row });
      },
      onToggleSelect({ message }: MessageRow) {
        if (isNoteMessage(message)) return;
        triggerHaptic("selection");
        // A copy, because the set in the store must not change in place: subscribers compare by
        // reference and would miss it.
        const selection = new Set(panels.getState().selection);
        // `delete` answers false when the id wasn't there, and then it is added. Taking out the
        // last one sets null rather than an empty set.
        if (!selection.delete(message.id)) selection.add(message.id);
        panels.setState({ selection: selection.size > 0 ? selection : null });
      },
      onPressReaction: (messageId: string, emoji: string) => getEngine().toggleReaction(messageId, emoji),
      /** Only ever adds: a hasty tap must not take a reaction away. */
      onDoubleTap({ message, reactions }: MessageRow) {
        // The first quick reaction is the one a double tap gives; with an empty list the tap does
        // nothing.
        const [emoji] = usePrefsStore.getState().quickReactions;
        if (!emoji) return;
        triggerHaptic("light");
        const isThere = reactions.some((reaction) => reaction.userId === meId && reaction.emoji === emoji);
        if (!isThere) getEngine().toggleReaction(message.id, emoji);
      },
      onRetry: (messageId: string) =>
        guard.run(() => {
          getEngine().retryMessage(messageId);
          controls.afterOwnSend(null); // it now stands at the end
        }),
      onPressQuote: (messageId: string) => controls.jumpToMessage(messageId),
      /** No `push`: with a second tap it would open twice. */
      onOpenMedia: ({ blobId, mime, localUri }, kind, messageId, place) =>
        router.navigate({
          pathname: "/media/[blobId]",
          params: { blobId, kind, mime, ...(localUri && { localUri, messageId, place }) },
        }),
      /** Nothing takes back the answer to a quiz, which it has shown by then. */
      onVote(messageId, optionId, poll) {
        // The option is part of the key below, so a quick tap on another option isn't taken for a
        // repeat of this one.
        const vote = pollVoteKey(optionId);
        if (isTappedAgain(messageId + vote)) return;
        // With several picks each option is switched on its own. Otherwise the prefix tells the
        // engine which reactions are answers to this poll, and the last argument is true only for
        // a poll that has no quiz answer.
        if (picksSeveral(poll)) getEngine().toggleReaction(messageId, vote);
        else getEngine().chooseAnswer(messageId, vote, POLL_VOTE_PREFIX, quizAnswer(poll) === null);
      },
      onAnswer(messageId, answer) {
        if (isTappedAgain(messageId + answer)) return;
        getEngine().chooseAnswer(messageId, rsvpKey(answer), RSVP_PREFIX);
      },
      // The map belongs to the chat, so `id` is the conversation, and `meetup` is the message it
      // was opened from.
      onOpenMap: ({ message }) =>
        router.navigate({
          pathname: "/chat/[id]/map",
          params: { id: message.conversationId, meetup: message.id },
        }),
      onShowVotes: (row: MessageRow) => panels.setState({ votesRow: row }),
      onShowEdits: ({ message }: MessageRow) => panels.setState({ editHistoryId: message.id }),
      onSwipeReply({ message }: MessageRow) {
        if (!isNoteMessage(message)) controls.setReplyTarget(message);
      },
      onOpenPlan: (planId) => router.navigate({ pathname: "/plan/[planId]", params: { planId } }),
    };
  }, [controls]);
}
