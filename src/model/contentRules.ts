/*
 * Derives small facts from message content: a one-line preview, a call's duration, the outcome of
 * a game, reaction keys for answers, mentioned people and byte lengths. Content arrives as unknown
 * and is checked field by field, so a missing or mistyped field leads to a general label instead
 * of an error. previewText is the main entry and passes the longer cases to private helpers, while
 * both mention functions share one reader. Nothing here keeps state.
 */
import { POLL_VOTE_PREFIX, RSVP_PREFIX, RSVP_STATES } from "./answerReactions";
import type { GameContent, RsvpState } from "./content";
import type { MessageKind } from "./enumerations";
import { stripFormatting } from "./formatting";
import { isFilledText, isJsonObject } from "./json";
import { inEnglish, type Translate } from "./translate";

/** Stands for a planned call whose title is missing or cannot be read. */
export const SCHEDULED_CALL = "📅 Scheduled call";

/** One line that stands for a message in lists, quotes and notifications. `content` may be of any version. */
export function previewText(kind: string, content?: unknown, t: Translate = inEnglish): string {
  // The cast serves the type check of the switch only; at run time any string may come in and ends
  // in the default branch.
  const known = kind as MessageKind;
  // Null, undefined and other non-objects become an empty record, so each case below can read its
  // fields directly.
  const fields = isJsonObject(content) ? content : {};
  // Before the sealed test: the kind alone already tells that there is something to open once.
  if (known === "viewonce") return viewOncePreview(fields.media, t);
  if (fields.e2ee === 1) return t("Waiting for this message");

  switch (known) {
    case "text":
      if (typeof fields.text !== "string") return t("Message");
      return stripFormatting(fields.text, mentionTexts(content));
    case "image":
      return imagePreview(fields, t);
    case "video":
      // Tested before the caption, which a round video therefore does not show.
      if (fields.round === true) return t("📹 Video message");
      return isFilledText(fields.caption) ? `🎬 ${stripFormatting(fields.caption)}` : t("🎬 Video");
    case "audio":
      return t("🎤 Voice message");
    case "location":
      return t("📍 Location");
    case "sticker":
      return t("{emoji} Sticker", { emoji: isFilledText(fields.emoji) ? fields.emoji : "✨" });
    case "poll":
      return isFilledText(fields.question) ? `📊 ${fields.question}` : t("📊 Poll");
    case "meetup":
      return isFilledText(fields.title) ? `🗺️ ${fields.title}` : t("🗺️ Meetup");
    case "file":
      return filePreview(fields.attachments, t);
    case "game":
      return gamePreview(fields.game, t);
    case "countdown":
      return isFilledText(fields.title) ? `⏳ ${fields.title}` : t("⏳ Countdown");
    case "callplan":
      return isFilledText(fields.title) ? `📅 ${fields.title}` : t(SCHEDULED_CALL);
    case "call":
      return callPreview(fields, t);
    default:
      // Stops the type check when MessageKind gains a kind without a case above.
      known satisfies never; // only a newer version knows more kinds
      return t("Message");
  }
}

export function formatCallDuration(durationMs: number): string {
  // Rounding comes before the comparisons: 59 499 ms gives "59 s", 59 500 ms gives "1 min".
  // Negative durations count as 0.
  const seconds = Math.max(0, Math.round(durationMs / 1000));
  if (seconds < 60) return `${seconds} s`;
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return `${minutes} min`;
  return `${Math.floor(minutes / 60)} h ${String(minutes % 60).padStart(2, "0")} min`;
}

export function gameOutcomes(game: Pick<GameContent, "game" | "options">): number {
  if (game.game === "dice") return 6;
  if (game.game === "coin") return 2;
  // For a wheel or a who-pays draw. At least 1, so that a game without options still has an
  // outcome to land on.
  return Math.max(1, game.options?.length ?? 0);
}

/** The same draw on every device. Nobody can choose it, since the service's time is part of it. */
export function gameResult(messageId: string, sentAt: number | string, outcomes: number): number {
  // The time goes into the hash as written, so a number and an ISO string for the same moment give
  // different draws; devices agree only if they pass the same form. Changing the text or the hash
  // would change the results of games already played.
  return outcomes > 0 ? fnv1a(`${messageId}:${sentAt}`) % outcomes : 0;
}

export function pollVoteKey(optionId: string): string {
  return POLL_VOTE_PREFIX + optionId;
}

export function rsvpKey(state: RsvpState): string {
  return RSVP_PREFIX + state;
}

export function rsvpOf(emoji: string): RsvpState | null {
  // Compares whole keys, so an unknown state or another prefix gives null.
  return RSVP_STATES.find((state) => emoji === rsvpKey(state)) ?? null;
}

export function mentionedUserIds(content: unknown): string[] {
  // The set drops repeated ids and keeps the order of first mention.
  return [...new Set(mentionFields(content, "userId"))];
}

/** The mentions as they stand in the text: "@" and the name. */
export function mentionTexts(content: unknown): string[] {
  return mentionFields(content, "name")
    .filter(isFilledText)
    .map((name) => `@${name}`);
}

export function utf8ByteLength(text: string): number {
  let bytes = 0;
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    if (unit < 0x80) bytes += 1;
    else if (unit < 0x800) bytes += 2;
    else if (unit >= 0xd800 && unit <= 0xdbff) {
      // A character outside the basic plane takes two UTF-16 units but four bytes, so both units
      // are counted here at once. Counted singly they would add up to six.
      bytes += 4;
      index++; // the low half of the pair
    } else bytes += 3;
  }
  return bytes;
}

export function contentByteLength(content: unknown): number {
  // Measures the JSON form, so field names, quotes and escapes count too: {"a":"é"} has 9
  // characters and 10 bytes.
  return utf8ByteLength(JSON.stringify(content));
}

function viewOncePreview(media: unknown, t: Translate): string {
  if (media === "image") return t("📸 View-once photo");
  if (media === "video") return t("🎥 View-once video");
  // Also the answer for sealed content, whose media cannot be read.
  return t("📸 View-once photo or video");
}

function imagePreview(fields: Record<string, unknown>, t: Translate): string {
  if (isFilledText(fields.caption)) return `📷 ${stripFormatting(fields.caption)}`;
  if (fields.gif === true) return t("🎞️ GIF");
  // Without a list one photo is assumed. An empty list gives 0 and ends in the same singular
  // label.
  const count = Array.isArray(fields.attachments) ? fields.attachments.length : 1;
  return count > 1 ? t("📷 {count} photos", { count }) : t("📷 Photo");
}

function filePreview(attachments: unknown, t: Translate): string {
  const file: unknown = Array.isArray(attachments) ? attachments[0] : undefined;
  return isJsonObject(file) && isFilledText(file.name) ? `📎 ${file.name}` : t("📎 File");
}

function gamePreview(game: unknown, t: Translate): string {
  if (game === "dice") return t("🎲 Rolled the dice");
  if (game === "coin") return t("🪙 Tossed a coin");
  if (game === "whopays") return t("💸 Who pays?");
  // The wheel, and also any game that is missing or unknown.
  return t("🎡 Spun the wheel");
}

function callPreview(fields: Record<string, unknown>, t: Translate): string {
  const isVideo = fields.kind === "video";
  const icon = isVideo ? "📹" : "📞";
  // A missed call shows no duration, even if the content has one.
  if (fields.missed === true) return `${icon} ${isVideo ? t("Missed video call") : t("Missed voice call")}`;
  const durationMs = typeof fields.durationMs === "number" ? fields.durationMs : 0;
  return `${icon} ${isVideo ? t("Video call") : t("Voice call")} · ${formatCallDuration(durationMs)}`;
}

function mentionFields(content: unknown, field: "userId" | "name"): string[] {
  const mentions: unknown = isJsonObject(content) ? content.mentions : undefined;
  if (!Array.isArray(mentions)) return [];
  return mentions
    .map((mention: unknown) => (isJsonObject(mention) ? mention[field] : undefined))
    .filter((value) => typeof value === "string");
}

/** 32-bit FNV-1a over UTF-16 units. */
function fnv1a(text: string): number {
  let hash = 2166136261;
  for (let index = 0; index < text.length; index++) {
    // Math.imul keeps the low 32 bits exactly. An ordinary product can pass 2 ** 53 and lose them
    // to rounding.
    hash = Math.imul(hash ^ text.charCodeAt(index), 16777619);
  }
  // Makes the signed result unsigned; otherwise the remainder in gameResult could be negative and
  // point at no option.
  return hash >>> 0;
}
