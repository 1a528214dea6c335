import { PollContent } from "./content";
import { LIMITS } from "./limits";

/** When voting ends, in milliseconds; null for a poll that stays open. */
export function pollClosesAt(poll: Pick<PollContent, "closesAt">): number | null {
  const time = poll.closesAt ? Date.parse(poll.closesAt) : Number.NaN;
  return Number.isFinite(time) ? time : null;
}

/**
 * An edit may reword a poll for a short while and bring its end forward, never more: votes already given
 * must keep their meaning. Every device decides this by itself, so nobody can send around it.
 */
export function pollAfterEdit(
  poll: PollContent,
  edit: unknown,
  sentAt: number,
  editedAt: number,
): PollContent {
  const parsed = PollContent.safeParse(edit);
  if (!parsed.success) return poll;

  const mayReword = editedAt - sentAt <= LIMITS.POLL_EDIT_WINDOW_MS;
  const oldEnd = pollClosesAt(poll);
  const newEnd = pollClosesAt(parsed.data);
  const endsEarlier = newEnd !== null && newEnd >= sentAt && (oldEnd === null || newEnd < oldEnd);
  return {
    ...poll,
    question: mayReword ? parsed.data.question : poll.question,
    closesAt: endsEarlier ? parsed.data.closesAt : poll.closesAt,
  };
}
