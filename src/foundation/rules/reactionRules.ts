import { isAnswerReaction } from "../../model/answerReactions";
import { LIMITS } from "../../model/limits";
import { t, tn } from "../i18n";

export const DEFAULT_QUICK_REACTIONS = ["❤️", "👍", "😂", "😮", "😢", "🔥"];
export const MAX_RECENT_EMOJI = 24;

/** One chip under a message. */
export interface ReactionGroup {
  emoji: string;
  count: number;
  mine: boolean;
}

interface Reaction {
  userId: string;
  emoji: string;
}

/** Any short text without blanks may be a reaction; votes and answers travel the same way, but are none. */
export function isReactionEmoji(value: unknown): value is string {
  if (typeof value !== "string" || value === "" || value.length > LIMITS.MAX_REACTION_CHARS) return false;
  return !/\s/.test(value) && !isAnswerReaction(value);
}

/** A stored list that is not six different reactions is replaced whole. */
export function quickReactionsFrom(stored: unknown): string[] {
  const emoji = Array.isArray(stored) ? stored.filter(isReactionEmoji) : [];
  const isComplete = emoji.length === DEFAULT_QUICK_REACTIONS.length && new Set(emoji).size === emoji.length;
  return isComplete ? emoji : [...DEFAULT_QUICK_REACTIONS];
}

/** An emoji that already has another place changes places with the one chosen. */
export function withQuickReaction(quick: string[], position: number, emoji: string): string[] {
  const changed = [...quick];
  if (quick[position] === undefined || !isReactionEmoji(emoji)) return changed;
  const oldPosition = quick.indexOf(emoji);
  if (oldPosition >= 0) changed[oldPosition] = quick[position];
  changed[position] = emoji;
  return changed;
}

export function recentEmojiFrom(stored: unknown): string[] {
  const emoji = Array.isArray(stored) ? stored.filter(isReactionEmoji) : [];
  return [...new Set(emoji)].slice(0, MAX_RECENT_EMOJI);
}

export function groupReactions(reactions: Reaction[], myUserId: string): ReactionGroup[] {
  const groups = new Map<string, ReactionGroup>();
  for (const { emoji, userId } of reactions) {
    if (isAnswerReaction(emoji)) continue;
    const group = groups.get(emoji) ?? { emoji, count: 0, mine: false };
    group.count += 1;
    group.mine ||= userId === myUserId;
    groups.set(emoji, group);
  }
  return [...groups.values()];
}

/** Of each person only the newest; of two at the same time the later in the list. */
export function newestPerPerson<Row extends Reaction & { createdAt: number }>(reactions: Row[]): Row[] {
  const newest = new Map<string, Row>();
  for (const reaction of reactions) {
    const known = newest.get(reaction.userId);
    if (!known || reaction.createdAt >= known.createdAt) newest.set(reaction.userId, reaction);
  }
  return reactions.filter((reaction) => newest.get(reaction.userId) === reaction);
}

/** What a screen reader says for a chip. */
export function reactionLabel({ emoji, count, mine }: ReactionGroup): string {
  const counted = tn(count, "1 reaction", "{count} reactions");
  if (!mine) return `${emoji}, ${counted}`;
  if (count === 1) return t("{emoji}, your reaction", { emoji });
  return t("{emoji}, {count}, including yours", { emoji, count: counted });
}
