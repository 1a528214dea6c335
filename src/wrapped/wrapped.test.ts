/*
 * Checks the year's statistics from stored rows to finished wording. Tests write messages and
 * reactions into an in-memory database, `wrappedData` reads them back and `wrappedOf` counts them;
 * the slide keys and the chat summary are then built from those counts. The database and the
 * message counter are shared by the helpers and start afresh before each test, so messages must be
 * said before the statistics are asked for.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { ANA, addMessage, addReaction, BEN, ME } from "../db/testing/rows";
import { setLanguage } from "../foundation/i18n";
import { slideKeys } from "./slideKeys";
import { summaryOf } from "./summary";
import { hourWords } from "./wording";
import { wrappedData } from "./wrappedData";
import { wrappedOf } from "./wrappedOf";

let db: AppDatabase;
let seq: number;

beforeEach(() => {
  vi.stubEnv("TZ", "Europe/Madrid"); // on 28 March 2027 the day has 23 hours, on 31 October 25
  setLanguage("en", "en-US");
  ({ db } = openDatabase(":memory:"));
  seq = 0;
});

/**
 * Kept as text, because a number worked out here, at load, would use the machine's time zone:
 * `beforeEach` sets Madrid only later.
 */
const NEW_YEAR = "2027-01-01T00:00";
const ms = (local: string) => new Date(local).getTime();
const statsOf = () => {
  const { messages, reactions } = wrappedData(db, "chat", ms(NEW_YEAR));
  return wrappedOf(messages, reactions);
};
/** At a local time of 2027, such as "03-28T02:30". */
function say(local: string, text: string, senderId = ANA, message: Parameters<typeof addMessage>[3] = {}) {
  // Messages of the same time are read back by id. The zeros keep that the order of saying for up
  // to 999 of them: m002 comes before m010, but m10 would come before m2.
  const id = `m${String(++seq).padStart(3, "0")}`;
  const at = ms(`2027-${local}`);
  // `message` comes last, so it can replace any default, `content` as a whole. The `clientTs` of 1
  // lies far before 2027: a message counts only if its `serverTs` is used.
  addMessage(db, id, seq, {
    senderId,
    clientTs: 1,
    serverTs: at,
    content: { type: "text", text },
    ...message,
  });
  return id;
}

test("only what the chat still shows of this year counts, waiting messages too", () => {
  say("01-01T00:00", "first");
  // One millisecond too early, while "first" lies exactly on the border and counts.
  say("02-01T10:00", "last year", ANA, { serverTs: ms(NEW_YEAR) - 1 });
  say("02-01T10:00", "deleted", ANA, { deletedAt: 1 });
  say("02-01T10:00", "hidden", ANA, { hiddenLocally: true });
  say("02-01T10:00", "notice", ANA, { kind: "system" });
  say("02-01T10:00", "call", ANA, { kind: "call" });
  say("02-01T10:00", "elsewhere", ANA, { conversationId: "other" });
  // Without a `serverTs` the query falls back to `clientTs`, so this one needs a real time there.
  say("02-02T10:00", "waiting", ME, { serverTs: null, clientTs: ms("2027-02-02T10:00"), status: "pending" });
  expect(wrappedData(db, "chat", ms(NEW_YEAR)).messages.map(({ text }) => text)).toEqual([
    "first",
    "waiting",
  ]);
});

// From 28 March 00:01 to the next 00:01 only 23 hours pass, and from 30 October 23:59 to the next
// 23:59 it is 25. Counting in steps of 24 hours could miss or merge days.
test.each([
  ["days with a gap", ["06-09", "06-03", "06-04", "06-10", "06-05"], 5, 3],
  ["the clocks go forward", ["03-27T23:59", "03-28T00:01", "03-29T00:01"], 3, 3],
  ["the clocks go back", ["10-30T23:59", "10-31T23:59", "11-01T00:00"], 3, 3],
  ["two months", ["02-28", "03-01"], 2, 2],
])("a streak goes by the local date: %s", (_name, days, activeDays, longestStreak) => {
  for (const day of days) say(day.includes("T") ? day : `${day}T12:00`, "hi");
  expect(statsOf()).toMatchObject({ activeDays, longestStreak });
});

test("people, hours, media and prizes", () => {
  say("05-02T21:10", "one 👍🏽 and ❤️ but ❤", ANA); // a Sunday
  // The family is one emoji, joined from three. The flag and the keycap don't match the pattern at
  // all.
  say("05-02T21:20", "👨‍👩‍👧 at home 🇪🇸 7️⃣", ANA);
  // Only texts are searched for emoji; otherwise the six octopuses would lead the list.
  say("05-03T09:00", "", ANA, { kind: "image", content: { type: "image", caption: "🐙🐙🐙🐙🐙🐙" } });
  say("05-03T09:30", "", BEN, { kind: "audio", content: voice(20_000) });
  // The last minute of the night; the next message, at 05:00, is outside it. 20 and 70 seconds
  // make 1.5 minutes, rounded to 2, and the voice note without attachments adds nothing.
  say("05-03T04:59", "", BEN, { kind: "audio", content: voice(70_000) });
  say("05-03T05:00", "", BEN, { kind: "audio", content: { type: "audio" } });
  const poll = say("05-04T10:00", "", BEN, { kind: "poll" });
  const loved = say("05-04T10:00", "*Baby* 🎉🎉 ||Lea||", ME);
  const equal = say("05-04T11:00", "also liked", ANA);
  // Answers to polls and invitations are not reactions. If they counted, the poll would have two
  // and be the top message.
  addReaction(db, poll, ANA, "poll:a", 1);
  addReaction(db, poll, BEN, "rsvp:going", 1);
  addReaction(db, equal, BEN, "👍🏽", 1);
  // Both messages now have one reaction, and the earlier message wins, whatever the order of the
  // reactions.
  addReaction(db, loved, BEN, "👍🏽", 2);

  // Hours 9, 10 and 21 have two messages each, and the lowest is taken. Ana and Ben both wrote
  // four, so there is no chatterbox.
  expect(statsOf()).toEqual({
    ...{ total: 9, firstAt: ms("2027-05-02T21:10"), activeDays: 3, longestStreak: 3 },
    people: [
      { userId: ANA, messages: 4, share: 4 / 9 },
      { userId: BEN, messages: 4, share: 4 / 9 },
      { userId: ME, messages: 1, share: 1 / 9 },
    ],
    chatterbox: null,
    ...{ busiestHour: 9, busiestWeekday: 1 },
    // The skin tone belongs to a reaction, but ends an emoji in a text.
    topEmojis: [
      { emoji: "🎉", count: 2 },
      { emoji: "👍🏽", count: 2 },
      { emoji: "👍", count: 1 },
      { emoji: "❤️", count: 1 },
      { emoji: "❤", count: 1 },
    ],
    ...{ photos: 1, videos: 0, voiceNotes: 3, voiceMinutes: 2 },
    topMessage: { id: loved, senderId: ME, text: "Baby 🎉🎉 (spoiler)", kind: "text", reactions: 1 },
    nightOwl: { userId: BEN, messages: 1 },
    emojiKing: { userId: ME, perMessage: 2 },
  });
});

test("a chat without messages has nothing to tell", () => {
  expect(statsOf()).toMatchObject({
    total: 0,
    people: [],
    firstAt: null,
    longestStreak: 0,
    busiestHour: null,
  });
  expect(statsOf()).toMatchObject({ topEmojis: [], topMessage: null, nightOwl: null, emojiKing: null });
});

test.each([
  ["nine texts", 9, [], ["empty"]],
  ["ten texts", 10, [], ["intro", "people", "when", "streak", "awards", "outro"]],
  [
    "a bit of everything",
    10,
    ["image"],
    ["intro", "people", "when", "streak", "emoji", "media", "top", "awards", "outro"],
  ],
] as const)("the slides for %s", (_name, texts, others, keys) => {
  for (let count = 0; count < texts; count++) say("05-02T21:10", "hi");
  // One photo with one reaction fills the photos, the top emojis and the top message, which plain
  // texts leave empty.
  for (const kind of others) addReaction(db, say("05-02T21:10", "", BEN, { kind }), ANA, "👍", 1);
  expect(slideKeys(statsOf())).toEqual(keys);
});

describe("the summary for the chat", () => {
  const firstNameOf = (userId: string) => (userId === ME ? "Mia" : "Ana");
  const summary = () => summaryOf(statsOf(), { title: "Friends", year: 2027, firstNameOf });

  test("names its sender like everybody else", () => {
    for (let count = 0; count < 1200; count++) say("05-02T21:10", "hi", ME);
    say("05-02T21:10", "😂", ANA, { kind: "image" });
    // 😂 and 🎉 count once each, as the photo's text is not searched; 😂 was met first.
    say("05-02T21:10", "😂 🎉", ANA);
    say("05-02T21:10", "", ANA, { kind: "audio", content: voice(90_000) });
    // 1200 of 1203 is 99.75%, shown as 100%.
    expect(summary().split("\n")).toEqual([
      "✨ Friends · 2027 Wrapped",
      "💬 1,203 messages · 🔥 1-day streak",
      "🗣️ Mia talks the most (100%)",
      `🕘 Liveliest at ${hourWords(21)}, on Sundays`,
      "😂 Top emoji: 😂 🎉",
      "📸 1 photo · 🎙️ 2 min of voice notes",
    ]);
  });

  test("leaves out what there is none of", () => {
    say("05-02T21:10", "hi", ANA);
    say("05-02T21:10", "", ANA, { kind: "video" });
    expect(summary().split("\n")).toHaveLength(4);
    // Now both have two messages, so nobody wrote most.
    for (const text of ["as much", "as Ana"]) say("05-02T21:10", text, BEN);
    expect(summary()).not.toContain("talks the most");
  });
});

test.each([
  ["en-US", "9 PM"],
  ["en-GB", "21"],
])("an hour in %s", (tag, text) => {
  setLanguage("en", tag);
  // The formatter may put a narrow no-break space before "PM"; it is made a plain one for
  // comparing.
  expect(hourWords(21).replace(/\s/u, " ")).toBe(text);
});

function voice(durationMs: number) {
  return { type: "audio", attachments: [{ blobId: "b", mime: "audio/mp4", durationMs }] };
}
