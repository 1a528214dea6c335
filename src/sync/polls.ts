import type { messages } from "../db/schema/chats";
import { newestPerPerson } from "../foundation/rules/reactionRules";
import { POLL_VOTE_PREFIX } from "../model/answerReactions";
import { type OpaqueContent, PollContent } from "../model/content";
import { LIMITS } from "../model/limits";
import { pollAfterEdit } from "../model/pollRules";

export interface PollTally {
  /** By option: who voted for it, in the order of the votes. */
  voters: Map<string, string[]>;
  /** People, not votes. */
  total: number;
  /** The options that the person here voted for. */
  mine: Set<string>;
}

interface Reaction {
  userId: string;
  emoji: string;
  createdAt: number;
}

type StoredMessage = Pick<typeof messages.$inferSelect, "content" | "serverTs" | "clientTs">;

/** `countsAll` false: each person's newest vote counts alone. Times are milliseconds. */
export function tallyPoll(
  reactions: Reaction[],
  meId: string,
  countsAll = true,
  closesAt: number | null = null,
): PollTally {
  const votes = reactions.filter(
    ({ emoji, createdAt }) =>
      emoji.startsWith(POLL_VOTE_PREFIX) && (closesAt === null || createdAt <= closesAt),
  );
  const voters = new Map<string, string[]>();
  const people = new Set<string>();
  const mine = new Set<string>();
  for (const { userId, emoji } of countsAll ? votes : newestPerPerson(votes)) {
    const option = emoji.slice(POLL_VOTE_PREFIX.length);
    const sameOption = voters.get(option);
    if (sameOption) sameOption.push(userId);
    else voters.set(option, [userId]);
    people.add(userId);
    if (userId === meId) mine.add(option);
  }
  return { voters, total: people.size, mine };
}

/** The right option; null for a poll that asks for opinions. */
export function quizAnswer({ answer, options }: Pick<PollContent, "answer" | "options">): string | null {
  return answer !== undefined && options.some(({ id }) => id === answer) ? answer : null;
}

export function picksSeveral(poll: Pick<PollContent, "answer" | "options" | "multiple">): boolean {
  return poll.multiple && quizAnswer(poll) === null;
}

/** Later, no phone takes a new question any more. */
export function canStillReword({ serverTs, clientTs }: Omit<StoredMessage, "content">, now: number): boolean {
  return now - (serverTs ?? clientTs) <= LIMITS.POLL_EDIT_WINDOW_MS;
}

/** What an edit that arrived makes of a poll. */
export function pollEdited(stored: StoredMessage, edit: OpaqueContent, editedAt: number): OpaqueContent {
  const poll = PollContent.safeParse(stored.content);
  if (!poll.success) return edit;
  return pollAfterEdit(poll.data, edit, stored.serverTs ?? stored.clientTs, editedAt);
}
