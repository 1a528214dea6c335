/*
 * Checks the content schemas and the pure rules on top of them: previews, call durations, poll
 * edits, game draws, mentions and UTF-8 lengths. Most cases are tables of input and expected
 * result, fed by a few shared fixtures at module level. Two helpers at the end build poll options
 * and recompute the game hash in a second way, so that the draw is not compared with itself.
 */
import { expect, test } from "vitest";
import { FileContent, MessageContent, type PollContent, TextContent } from "./content";
import {
  formatCallDuration,
  gameOutcomes,
  gameResult,
  mentionedUserIds,
  previewText,
  rsvpOf,
  utf8ByteLength,
} from "./contentRules";
import { MENTION_ALL } from "./mentions";
import { pollAfterEdit } from "./pollRules";
import { inEnglish } from "./translate";

/**
 * Serves as file, call, user and message id alike, since the schemas check only its form.
 */
const id = "0198c0de-0000-7000-8000-000000000001";
/**
 * Just the required fields; cases that need a name spread it and add one.
 */
const attachment = { blobId: id, mime: "image/jpeg", size: 10 };

/**
 * One sample for each member of the MessageContent union, so a new kind needs an entry here.
 * Several sit on a limit: latitude 90, longitude -180 and waveform bars of 0 and 1. Dates such as
 * "" and "tomorrow" are meant to pass, because the schemas take any string.
 */
const contents: MessageContent[] = [
  { type: "text", text: "@all look", mentions: [MENTION_ALL] },
  { type: "image", attachments: [attachment], gif: true },
  { type: "video", attachments: [attachment], round: true },
  { type: "audio", attachments: [attachment], waveform: [0, 1] },
  { type: "location", lat: 90, lng: -180 },
  {
    type: "call",
    callId: id,
    kind: "voice",
    startedBy: id,
    startedAt: "",
    endedAt: "",
    durationMs: 0,
    participants: [],
    missed: true,
  },
  { type: "sticker", pack: "mine", sticker: "1" },
  { type: "poll", question: "When?", options: optionsOf("a", "b"), multiple: false },
  { type: "meetup", title: "Lunch", lat: 0, lng: 0, at: "tomorrow" },
  { type: "file", attachments: [{ ...attachment, name: "a.pdf" }] },
  { type: "game", game: "coin" },
  { type: "countdown", title: "Holidays", at: "2026-07-01T00:00:00.000Z" },
  { type: "viewonce", media: "image", attachments: [attachment] },
  { type: "callplan", title: "Sync", at: "", kind: "video", link: "" },
];

test("every kind of content is accepted, and nothing else", () => {
  expect(contents.map((content) => MessageContent.parse(content))).toEqual(contents);
  expect(MessageContent.safeParse({ type: "hologram" }).success).toBe(false);
  // A sealed envelope has no `type` to tell the union's members apart; OpaqueContent is the schema
  // that lets it through.
  expect(MessageContent.safeParse({ e2ee: 1, sk: "k" }).success).toBe(false);
});

// Each row breaks one rule and is otherwise complete, so a refusal can be traced to the field its
// name mentions.
test.each([
  ["no text", { type: "text", text: "" }],
  ["a flag that is false", { type: "image", attachments: [attachment], gif: false }],
  ["two voice recordings", { type: "audio", attachments: [attachment, attachment] }],
  ["a bar above 1", { type: "audio", attachments: [attachment], waveform: [1.2] }],
  ["a file without a name", { type: "file", attachments: [attachment] }],
  ["an empty file name", { type: "file", attachments: [{ ...attachment, name: "" }] }],
  ["one option", { type: "poll", question: "When?", options: optionsOf("a"), multiple: false }],
  ["an upper-case option id", { type: "poll", question: "?", options: optionsOf("a", "B"), multiple: false }],
  ["a question of spaces", { type: "poll", question: "  ", options: optionsOf("a", "b"), multiple: false }],
  ["a latitude beyond the pole", { type: "location", lat: 90.0001, lng: 0 }],
])("a content with %s is refused", (_name, content) => {
  expect(MessageContent.safeParse(content).success).toBe(false);
});

test("an emoji counts as two characters of a text", () => {
  // Length is counted in UTF-16 units, two for this emoji: 4000 units pass and 4002 do not.
  expect(TextContent.safeParse({ type: "text", text: "😀".repeat(2000) }).success).toBe(true);
  expect(TextContent.safeParse({ type: "text", text: "😀".repeat(2001) }).success).toBe(false);
  expect(FileContent.safeParse({ type: "file", attachments: [{ ...attachment, name: "" }] }).success).toBe(
    false,
  );
});

// Rows pin the order of the checks as well as the words. A caption beats both the GIF mark and the
// photo count, a round video ignores its caption, and view-once wins over sealed. Formatting marks
// go from texts and captions but stay in a poll's question, and a mention keeps the underscores of
// its name. Malformed content falls back to the general label.
test.each([
  ["text", { text: "*Hi* @_ana_", mentions: [{ name: "_ana_" }] }, "Hi @_ana_"],
  ["text", {}, "Message"],
  ["text", { e2ee: 1 }, "Waiting for this message"],
  ["image", { attachments: [1, 2, 3] }, "📷 3 photos"],
  ["image", { attachments: [] }, "📷 Photo"],
  ["image", { attachments: [1, 2], caption: "_Sea_", gif: true }, "📷 Sea"],
  ["image", { gif: true }, "🎞️ GIF"],
  ["video", { round: true, caption: "x" }, "📹 Video message"],
  ["video", { caption: "~Oops~" }, "🎬 Oops"],
  ["audio", undefined, "🎤 Voice message"],
  ["location", null, "📍 Location"],
  ["sticker", { emoji: "" }, "✨ Sticker"],
  ["poll", { question: "*When?*" }, "📊 *When?*"],
  ["meetup", {}, "🗺️ Meetup"],
  ["file", { attachments: [{ name: "a.pdf" }] }, "📎 a.pdf"],
  ["file", { attachments: "?" }, "📎 File"],
  ["game", { game: "dice" }, "🎲 Rolled the dice"],
  ["game", {}, "🎡 Spun the wheel"],
  ["countdown", { title: "Holidays" }, "⏳ Holidays"],
  ["callplan", {}, "📅 Scheduled call"],
  ["call", { kind: "video", missed: true }, "📹 Missed video call"],
  ["call", { kind: "voice", durationMs: 59_499 }, "📞 Voice call · 59 s"],
  ["viewonce", { media: "video" }, "🎥 View-once video"],
  ["viewonce", { e2ee: 1 }, "📸 View-once photo or video"],
  ["hologram", { text: "x" }, "Message"],
])("%s %j previews as %s", (kind, content, preview) => {
  expect(previewText(kind, content)).toBe(preview);
});

test("only the app's own words are translated", () => {
  // A translator that shouts makes visible which words went through it: the title stays in lower
  // case, and its "{count}" is not taken for a placeholder.
  const shout = (text: string, values?: Record<string, string | number>) =>
    inEnglish(text, values).toUpperCase();
  expect(previewText("countdown", { title: "{count} days" }, shout)).toBe("⏳ {count} days");
  expect(previewText("image", { attachments: [1, 2] }, shout)).toBe("📷 2 PHOTOS");
});

// Seconds are rounded before the unit is chosen, so 59 500 ms is 60 s and reads as a minute.
// Minutes are cut off, not rounded: 119 s is still "1 min".
test.each([
  [-5000, "0 s"],
  [59_500, "1 min"],
  [119_000, "1 min"],
  [3_600_000, "1 h 00 min"],
  [3_661_000, "1 h 01 min"],
])("a call of %i ms lasted %s", (durationMs, text) => {
  expect(formatCallDuration(durationMs)).toBe(text);
});

const sentAt = Date.parse("2026-03-01T10:00:00.000Z");
/**
 * A time relative to the sending of the poll; negative counts lie before it.
 */
const minutes = (count: number) => new Date(sentAt + count * 60_000).toISOString();
const poll: PollContent = {
  type: "poll",
  question: "When?",
  options: optionsOf("a", "b"),
  multiple: false,
  closesAt: minutes(60),
};

// Columns are the name, the fields the edit changes, the milliseconds between sending and editing,
// and the fields expected to differ afterwards. An empty last column means that the edit had no
// effect.
test.each<[string, object, number, Partial<PollContent>]>([
  ["rewords within 15 minutes", { question: "Where?" }, 15 * 60_000, { question: "Where?" }],
  ["does not reword after that", { question: "Where?" }, 15 * 60_000 + 1, {}],
  ["closes earlier", { closesAt: minutes(30) }, 0, { closesAt: minutes(30) }],
  ["does not close later", { closesAt: minutes(61) }, 0, {}],
  ["does not close before it was asked", { closesAt: minutes(-1) }, 0, {}],
  ["keeps its end when the new one is no date", { closesAt: "soon" }, 0, {}],
  ["keeps its end when the edit has none", { closesAt: undefined }, 0, {}],
  ["keeps options and rules", { options: optionsOf("x", "y"), multiple: true, anonymous: true }, 0, {}],
  ["ignores what is no poll", { question: "", closesAt: minutes(30) }, 0, {}],
])("an edited poll %s", (_name, edit, editedAfterMs, changes) => {
  // The edit is laid over the full poll, so a row tests only the fields it names. In the last row
  // the empty question spoils the whole edit, and even its acceptable end is ignored.
  expect(pollAfterEdit(poll, { ...poll, ...edit }, sentAt, sentAt + editedAfterMs)).toEqual({
    ...poll,
    ...changes,
  });
});

test("an open poll may be given any end", () => {
  const open = { ...poll, closesAt: undefined };
  expect(pollAfterEdit(open, poll, sentAt, sentAt).closesAt).toBe(poll.closesAt);
});

test("a game ends alike on every device", () => {
  // With 2 ** 32 outcomes the remainder is the hash itself, which exposes all its bits.
  expect(gameResult("a", 1, 2 ** 32)).toBe(fnv1aOf("a:1"));
  expect(gameResult(id, 1_772_359_200_000, 6)).toBe(fnv1aOf(`${id}:1772359200000`) % 6);
  // A wheel without options has one outcome, and any remainder by 1 is 0.
  expect(gameResult(id, 1, gameOutcomes({ game: "wheel" }))).toBe(0);
  // No outcomes gives 0, where a plain remainder would be NaN.
  expect(gameResult(id, 1, 0)).toBe(0);
});

test("answers and mentions are read from outside input with care", () => {
  // The second has the right prefix but no such state, the third a known state behind the wrong
  // prefix.
  expect([rsvpOf("rsvp:omw"), rsvpOf("rsvp:maybe"), rsvpOf("poll:going")]).toEqual(["omw", null, null]);
  // Entries that are null or lack a user id are skipped, and the second "A" is dropped.
  const mentions = [{ userId: "A" }, null, { userId: "B" }, { name: "C" }, { userId: "A" }];
  expect(mentionedUserIds({ mentions })).toEqual(["A", "B"]);
  expect(mentionedUserIds({ mentions: "A" })).toEqual([]);
});

// The samples cover characters of one, two, three and four bytes.
test.each(["plain", "é", "€", "😀 mixed é€"])("the length of %s in UTF-8", (text) => {
  expect(utf8ByteLength(text)).toBe(Buffer.byteLength(text));
});

/**
 * The id is kept as given, so optionsOf("a", "B") yields an id that breaks the lower-case pattern.
 */
function optionsOf(...ids: string[]) {
  return ids.map((option) => ({ id: option, text: option.toUpperCase() }));
}

/**
 * Works on bytes with BigInt, where the tested code works on UTF-16 units with Math.imul. The two
 * agree only for ASCII input, which the ids and times here are.
 */
function fnv1aOf(text: string): number {
  let hash = 2166136261n;
  for (const byte of Buffer.from(text)) hash = ((hash ^ BigInt(byte)) * 16777619n) % 2n ** 32n;
  return Number(hash);
}
