/*
 * Checks what the chat, moment and meetup queries leave out and how they order the rest. Every
 * test starts with its own in-memory database and fills it through small row helpers. Rows are
 * often added out of order, so that a right result has to come from the query's sorting and not
 * from the order of insertion.
 */
import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "./handle";
import { answersFor, liveMeetups } from "./meetupQueries";
import {
  countPins,
  firstUnreadMessageId,
  listMessages,
  listPins,
  listStarred,
  messagePosition,
} from "./messageQueries";
import { markMomentViewed, momentGroups } from "./momentQueries";
import { openDatabase } from "./openDatabase";
import { pins } from "./schema/chats";
import { moments } from "./schema/places";
import { ANA, addChat, addMessage, addReaction, BEN, ME } from "./testing/rows";

let db: AppDatabase;
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
});

test("a page of messages comes newest first, with reactions and what each answers", () => {
  addMessage(db, "elsewhere", 1, { conversationId: "other", hiddenLocally: true });
  addMessage(db, "first", 1);
  // The high clientTs doesn't lift this above the third message: place decides first, and clientTs
  // only between equal places.
  addMessage(db, "second", 2, { replyToId: "elsewhere", clientTs: 9000 });
  addMessage(db, "third", 3, { replyToId: "never arrived", deletedAt: 5 });
  addMessage(db, "hidden", 4, { hiddenLocally: true });
  addMessage(db, "sending", null, { clientTs: 7 });
  addMessage(db, "sending next", null, { clientTs: 8 });
  addReaction(db, "second", ANA, "👍", 20);
  addReaction(db, "second", BEN, "❤️", 10);

  // Five messages show in this chat, the deleted one among them, so a page of four leaves the
  // first for the next page.
  const page = listMessages(db, "chat", { limit: 4 });
  expect(page.map(({ message }) => message.id)).toEqual(["sending next", "sending", "third", "second"]);
  // A replied-to message is looked up by id alone, so one that is hidden in another chat is still
  // found; one without a row gives null.
  expect(page.map(({ replyTo }) => replyTo?.id)).toEqual([undefined, undefined, undefined, "elsewhere"]);
  expect(page[3]!.reactions.map(({ emoji }) => emoji)).toEqual(["❤️", "👍"]);
  expect(listMessages(db, "chat", { limit: 4, offset: 4 }).map(({ message }) => message.id)).toEqual([
    "first",
  ]);
  expect(listMessages(db, "empty", { limit: 4 })).toEqual([]);

  const positions = ["sending next", "third", "first", "hidden", "elsewhere", "never arrived"];
  // Positions count from 1 at the newest. The last three have none: one is hidden, one is in
  // another chat and one has no row.
  expect(positions.map((id) => messagePosition(db, "chat", id))).toEqual([1, 3, 5, null, null, null]);
});

test("the first unread message is one that somebody else wrote", () => {
  addMessage(db, "read", 1);
  addMessage(db, "mine", 2, { senderId: ME });
  addMessage(db, "call", 3, { kind: "call" });
  addMessage(db, "deleted", 4, { deletedAt: 4 });
  // After number 1 come my own message, a call and a deleted message, none of which counts as
  // unread.
  expect(firstUnreadMessageId(db, "chat", 1, ME)).toBeNull();
  addMessage(db, "later", 6);
  // Added after number 6 but numbered 5, so the lowest number wins, not the first row stored.
  addMessage(db, "unread", 5);
  expect(firstUnreadMessageId(db, "chat", 1, ME)).toBe("unread");
});

test("pins and stars of messages that are gone don't show; such pins still count", () => {
  const marked = { starredAt: 1 };
  addMessage(db, "kept", 1, marked);
  addMessage(db, "newer", 2, { starredAt: 2 });
  addMessage(db, "deleted", 3, { ...marked, deletedAt: 3 });
  addMessage(db, "hidden", 4, { ...marked, hiddenLocally: true });
  addMessage(db, "elsewhere", 5, { starredAt: 3, conversationId: "other" });
  // The index serves as the time of pinning: kept gets 0, newer 1, and so on up to 4 for a pin
  // whose message has no row.
  for (const [pinnedAt, messageId] of ["kept", "newer", "deleted", "hidden", "never arrived"].entries()) {
    db.insert(pins).values({ messageId, conversationId: "chat", pinnedAt }).run();
  }
  expect(listPins(db, "chat").map(({ pin, message }) => [pin.pinnedAt, message.id])).toEqual([
    [1, "newer"],
    [0, "kept"],
  ]);
  // The count reads the pins alone, without the join to messages that drops three of the five from
  // the list.
  expect(countPins(db, "chat")).toBe(5);
  expect(listStarred(db, "chat").map(({ id }) => id)).toEqual(["newer", "kept"]);
  expect(listStarred(db).map(({ id }) => id)).toEqual(["elsewhere", "newer", "kept"]);
});

test("moments: mine first, then people with something new, the newest at the front", () => {
  const add = (id: string, userId: string, createdAt: number, viewed = false) =>
    db
      .insert(moments)
      .values({ id, userId, createdAt, expiresAt: createdAt + 100, viewed })
      .run();
  add("mine", ME, 10);
  add("seen", "seen", 60, true);
  add("ana 1", ANA, 20, true);
  add("ana 2", ANA, 30);
  add("ben", BEN, 40);
  // Ends at 1 + 100 = 101, the very time asked for below, and is already left out.
  add("over", "over", 1);

  const groups = momentGroups(db, ME, 101);
  // My group leads and counts as seen although its moment wasn't viewed. Ben's newest is from 40
  // and Ana's from 30; the group from 60 comes last because all of it was viewed.
  expect(groups.map(({ userId, seen }) => [userId, seen])).toEqual([
    [ME, true],
    [BEN, false],
    [ANA, false],
    ["seen", true],
  ]);
  expect(groups[2]!.moments.map(({ id }) => id)).toEqual(["ana 1", "ana 2"]);
  markMomentViewed(db, "ana 2");
  // With both of Ana's moments viewed, her group falls among the seen ones, where 30 stands behind
  // 60.
  expect(momentGroups(db, ME, 101).map(({ userId }) => userId)).toEqual([ME, BEN, "seen", ANA]);
});

test("live meetups come soonest first, with everybody's last answer", () => {
  const HOUR = 3_600_000;
  const now = Date.UTC(2026, 0, 1);
  // The given content is spread last, so a case can replace a single field of an otherwise valid
  // meetup.
  const add = (id: string, hours: number, conversationId = "chat", content = {}) =>
    addMessage(db, id, null, {
      ...{ conversationId, kind: "meetup" },
      content: {
        ...{ type: "meetup", title: id, lat: 1, lng: 2, at: new Date(now + hours * HOUR).toISOString() },
        ...content,
      },
    });
  // The query joins the chats, so a meetup whose chat has no row would not come up at all.
  addChat(db, "chat");
  addChat(db, "other");
  addChat(db, "left", { left: true });
  add("later", 11);
  add("soon", 1);
  add("elsewhere", 2, "other");
  add("too early", 13);
  add("in a chat I left", 1, "left");
  // The time is fine here, but the content fails to parse, which drops the meetup without an
  // error.
  add("without a place", 1, "chat", { lat: "north" });
  add("without a time", 1, "chat", { at: "tomorrow" });
  // Stored first but dated later than "going", so "no" is the answer that stands. Ben's thumb is
  // no answer and leaves him out.
  addReaction(db, "soon", ANA, "rsvp:no", 20);
  addReaction(db, "soon", ANA, "rsvp:going", 10);
  addReaction(db, "soon", BEN, "👍", 10);

  const live = liveMeetups(db, now, "chat");
  expect(live.map(({ message, at, answers }) => [message.id, (at - now) / HOUR, answers])).toEqual([
    ["soon", 1, { [ANA]: "no" }],
    ["later", 11, {}],
  ]);
  expect(liveMeetups(db, now).map(({ message }) => message.id)).toEqual(["soon", "elsewhere", "later"]);
  expect(answersFor(db, "later")).toEqual({});
});
