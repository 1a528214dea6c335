/*
 * Decides from a row's props alone which gestures a message answers to, and gives the name to show
 * for a person.
 */
import { t } from "../foundation/i18n";
import type { MessageBubbleProps } from "./messageProps";

export const LONG_PRESS_MS = 250;

export function nameOf(user: { displayName: string } | undefined): string {
  // An empty name counts as a missing one.
  return user?.displayName || t("Unknown");
}

export function reactsToDoubleTap({ row, selecting, onDoubleTap, doubleTapEmoji }: MessageBubbleProps) {
  // Needs both a handler and an emoji; while messages are being selected, taps don't react.
  return Boolean(onDoubleTap && doubleTapEmoji && !selecting && row.message.deletedAt === null);
}

export function swipesToReply({ row, selecting, onSwipeReply }: MessageBubbleProps): boolean {
  const { deletedAt, undecryptable } = row.message;
  // A message that couldn't be decrypted takes no reply by swipe.
  return Boolean(onSwipeReply && !selecting && deletedAt === null && !undecryptable);
}

export function isSelectable({ row, selecting = false }: MessageBubbleProps): boolean {
  return selecting && row.message.deletedAt === null;
}
