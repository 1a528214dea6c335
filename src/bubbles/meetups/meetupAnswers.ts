/*
 * Fills one list per answer from newestPerPerson. Reactions that are no answer are dropped before
 * that, so that a later ordinary emoji cannot displace somebody's answer.
 */
import type { Reaction } from "../../db/messageQueries";
import { newestPerPerson } from "../../foundation/rules/reactionRules";
import type { RsvpState } from "../../model/content";
import { rsvpOf } from "../../model/contentRules";

/** Who said what last, in the order they said it. */
export function peopleByAnswer(reactions: Reaction[]): Record<RsvpState, string[]> {
  const people: Record<RsvpState, string[]> = { going: [], omw: [], here: [], no: [] };
  const answers = newestPerPerson(reactions.filter(({ emoji }) => rsvpOf(emoji)));
  for (const { userId, emoji } of answers) people[rsvpOf(emoji)!].push(userId);
  return people;
}
