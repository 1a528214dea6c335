/** A vote is a reaction to the poll: this, then the option's id. */
export const POLL_VOTE_PREFIX = "poll:";
/** An answer is a reaction to the meetup: this, then the state. */
export const RSVP_PREFIX = "rsvp:";
export const RSVP_STATES = ["going", "omw", "here", "no"] as const;

/** Poll votes and meetup answers travel as reactions, but are never shown or counted as such. */
export function isAnswerReaction(emoji: string): boolean {
  return emoji.startsWith(POLL_VOTE_PREFIX) || emoji.startsWith(RSVP_PREFIX);
}
