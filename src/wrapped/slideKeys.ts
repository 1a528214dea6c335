import type { WrappedStats } from "./wrappedOf";

/** A year with fewer messages has nothing to tell. */
export const MIN_MESSAGES = 10;

const STORY = ["intro", "people", "when", "streak", "emoji", "media", "top", "awards", "outro"] as const;

export type SlideKey = "empty" | (typeof STORY)[number];

/** The slides that have something to show, in their order. */
export function slideKeys(stats: WrappedStats): SlideKey[] {
  if (stats.total < MIN_MESSAGES) return ["empty"];
  const isEmpty: Partial<Record<SlideKey, boolean>> = {
    emoji: stats.topEmojis.length === 0,
    media: stats.photos + stats.videos + stats.voiceMinutes === 0,
    top: stats.topMessage === null,
    awards: !(stats.chatterbox || stats.nightOwl || stats.emojiKing),
  };
  return STORY.filter((key) => !isEmpty[key]);
}
