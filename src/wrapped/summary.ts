/*
 * Puts the stats into plain text, one line for a topic, joined by line breaks. Title and message
 * count with streak are always there; the other lines appear only when there is something to tell.
 * Names come through the caller's `firstNameOf`.
 */
import { t, tn } from "../foundation/i18n";
import { grouped, hourWords, onWeekdays } from "./wording";
import type { WrappedStats } from "./wrappedOf";

/** The year in a few lines, for everybody in the chat: nobody in it is "You". */
export function summaryOf(
  stats: WrappedStats,
  { title, year, firstNameOf }: { title: string; year: number; firstNameOf: (userId: string) => string },
): string {
  const { total, longestStreak, chatterbox, busiestHour, busiestWeekday, topEmojis, photos, voiceMinutes } =
    stats;
  const lines = [
    t("✨ {title} · {year} Wrapped", { title, year }),
    t("💬 {value} messages · 🔥 {longestStreak}-day streak", { value: grouped(total), longestStreak }),
  ];
  // The share is a part of 1 and rounded to whole percent: 0.416 reads as 42%.
  if (chatterbox) {
    lines.push(
      t("🗣️ {name} talks the most ({share}%)", {
        name: firstNameOf(chatterbox.userId),
        share: Math.round(chatterbox.share * 100),
      }),
    );
  }
  // Compared with null, since hour 0 and weekday 0 are values to tell and would be lost in a plain
  // truth test.
  if (busiestHour !== null && busiestWeekday !== null) {
    lines.push(
      t("🕘 Liveliest at {value}, {value2}", {
        value: hourWords(busiestHour),
        value2: onWeekdays(busiestWeekday),
      }),
    );
  }
  if (topEmojis.length > 0) {
    lines.push(t("😂 Top emoji: {value}", { value: topEmojis.map(({ emoji }) => emoji).join(" ") }));
  }
  // A count of 0 leaves `false`, which the filter removes, so no separator stands alone and no
  // empty line is added.
  const media = [
    photos > 0 && tn(photos, "📸 1 photo", "📸 {count} photos"),
    voiceMinutes > 0 && t("🎙️ {voiceMinutes} min of voice notes", { voiceMinutes }),
  ].filter(Boolean);
  if (media.length > 0) lines.push(media.join(" · "));
  return lines.join("\n");
}
