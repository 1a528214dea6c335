import { stripFormatting } from "../model/formatting";
import type { WrappedMessage, WrappedReaction } from "./wrappedData";

interface PersonsShare {
  userId: string;
  messages: number;
  share: number;
}

export interface WrappedStats {
  total: number;
  /** Who wrote, most first. The share is a part of 1. */
  people: PersonsShare[];
  /** Nobody when several wrote most. */
  chatterbox: PersonsShare | null;
  firstAt: number | null;
  /** Days with messages. */
  activeDays: number;
  /** The most such days in a row. */
  longestStreak: number;
  busiestHour: number | null;
  /** 0 is Sunday. */
  busiestWeekday: number | null;
  /** Written ones and reactions, most first. */
  topEmojis: { emoji: string; count: number }[];
  photos: number;
  videos: number;
  voiceNotes: number;
  voiceMinutes: number;
  topMessage: (Pick<WrappedMessage, "id" | "senderId" | "text" | "kind"> & { reactions: number }) | null;
  /** Who wrote most between midnight and five. */
  nightOwl: { userId: string; messages: number } | null;
  /** Who writes most emoji for each message of any kind. */
  emojiKing: { userId: string; perMessage: number } | null;
}

const DAY_MS = 86_400_000;
const MINUTE_MS = 60_000;
const NIGHT_ENDS_AT = 5;
const TOP_EMOJIS = 5;
const EMOJI = /\p{Extended_Pictographic}(?:\uFE0F|\u200D\p{Extended_Pictographic})*/gu;

/** Days and hours are those of the phone. Of equals the one met first wins. */
export function wrappedOf(
  messages: readonly WrappedMessage[],
  reactions: readonly WrappedReaction[],
): WrappedStats {
  const total = messages.length;
  const senders = new Tally();
  const nights = new Tally();
  const emojis = new Tally();
  const emojisBySender = new Tally();
  const kinds = new Tally();
  const hours: number[] = Array(24).fill(0);
  const weekdays: number[] = Array(7).fill(0);
  const days = new Set<number>();
  let firstAt: number | null = null;
  let voiceMs = 0;

  for (const { senderId, kind, text, at, durationMs } of messages) {
    const local = new Date(at);
    const hour = local.getHours();
    senders.add(senderId);
    kinds.add(kind);
    hours[hour]++;
    weekdays[local.getDay()]++;
    days.add(dayNumber(local));
    firstAt = Math.min(firstAt ?? at, at);
    if (hour < NIGHT_ENDS_AT) nights.add(senderId);
    voiceMs += durationMs ?? 0;
    for (const emoji of text?.match(EMOJI) ?? []) {
      emojis.add(emoji);
      emojisBySender.add(senderId);
    }
  }
  for (const { emoji } of reactions) emojis.add(emoji);

  const people = senders
    .ranked()
    .map(([userId, count]) => ({ userId, messages: count, share: count / total }));
  const [first, second] = people;
  const [nightOwl] = nights.ranked();
  const [emojiKing] = emojisBySender
    .entries()
    .map(([userId, count]) => ({ userId, perMessage: count / senders.of(userId) }))
    .sort((a, b) => b.perMessage - a.perMessage);
  return {
    total,
    people,
    chatterbox: first && first.messages !== second?.messages ? first : null,
    firstAt,
    activeDays: days.size,
    longestStreak: longestRun(days),
    busiestHour: busiest(hours),
    busiestWeekday: busiest(weekdays),
    topEmojis: emojis
      .ranked()
      .slice(0, TOP_EMOJIS)
      .map(([emoji, count]) => ({ emoji, count })),
    photos: kinds.of("image"),
    videos: kinds.of("video"),
    voiceNotes: kinds.of("audio"),
    voiceMinutes: Math.round(voiceMs / MINUTE_MS),
    topMessage: topMessage(messages, reactions),
    nightOwl: nightOwl ? { userId: nightOwl[0], messages: nightOwl[1] } : null,
    emojiKing: emojiKing ?? null,
  };
}

class Tally {
  private readonly counts = new Map<string, number>();

  add(key: string) {
    this.counts.set(key, this.of(key) + 1);
  }

  of(key: string): number {
    return this.counts.get(key) ?? 0;
  }

  /** As they were met. */
  entries(): [key: string, count: number][] {
    return [...this.counts];
  }

  /** Most first. */
  ranked() {
    return this.entries().sort(([, a], [, b]) => b - a);
  }
}

/** Of the date alone: days that follow each other differ by 1, also when the clocks change between them. */
function dayNumber(local: Date): number {
  return Date.UTC(local.getFullYear(), local.getMonth(), local.getDate()) / DAY_MS;
}

function longestRun(days: ReadonlySet<number>): number {
  let longest = 0;
  let run = 0;
  for (const day of [...days].sort((a, b) => a - b)) {
    run = days.has(day - 1) ? run + 1 : 1;
    longest = Math.max(longest, run);
  }
  return longest;
}

function busiest(counts: readonly number[]): number | null {
  const most = Math.max(...counts);
  return most > 0 ? counts.indexOf(most) : null;
}

function topMessage(
  messages: readonly WrappedMessage[],
  reactions: readonly WrappedReaction[],
): WrappedStats["topMessage"] {
  const counts = new Tally();
  for (const { messageId } of reactions) counts.add(messageId);
  let top: WrappedStats["topMessage"] = null;
  for (const { id, senderId, text, kind } of messages) {
    const count = counts.of(id);
    if (count > (top?.reactions ?? 0)) top = { id, senderId, text, kind, reactions: count };
  }
  // It is shown around: what its writer had covered stays covered.
  return top && { ...top, text: top.text && stripFormatting(top.text) };
}
