/*
 * Checks how messages become rows with runs, day headings and a welcome, and which receipt an own
 * message gets from the other members' progress. Each case names only the fields it is about;
 * `messageWith` fills in a sent text of mine at noon, and `rowsOf` turns a list written oldest
 * first into the page that `messageRows` takes.
 */
import { expect, test } from "vitest";
import type { Message, MessageEntry } from "../../db/messageQueries";
import type { ConversationMember } from "../../db/peopleQueries";
import { receiptOf } from "../actions/receipts";
import { messageRows } from "./messageRows";

/**
 * Built from local date parts, where months count from zero, so that noon and midnight hold in
 * whatever time zone the tests run.
 */
const NOON = new Date(2027, 4, 3, 12).getTime();
const LATE = new Date(2027, 4, 3, 23, 59, 30).getTime();
const nothingAround = { pinnedIds: new Set<string>(), firstUnreadId: null, welcome: null, meId: "me" };

// The gap must stay below 300,000 ms, so 299,999 still joins and 300,000 parts. A minute after
// `LATE` is 00:00:30 of the next day, which parts two messages however close they are. Without a
// `serverTs`, the `clientTs` is compared.
test.each<[string, Partial<Message>[], boolean]>([
  ["within five minutes", [{ serverTs: NOON }, { serverTs: NOON + 299_999 }], true],
  ["five minutes apart", [{ serverTs: NOON }, { serverTs: NOON + 300_000 }], false],
  ["over midnight", [{ serverTs: LATE }, { serverTs: LATE + 60_000 }], false],
  ["of two people", [{ serverTs: NOON }, { serverTs: NOON, senderId: "ben" }], false],
  ["around a notice", [{ serverTs: NOON }, { serverTs: NOON, kind: "system" }], false],
  ["still being sent", [{ serverTs: NOON }, { serverTs: null, clientTs: NOON + 1000 }], true],
])("messages %s are one run: %#", (_name, messages, areOneRun) => {
  const [first, second] = rowsOf(messages);
  expect([first.continuedByNext, second.continuesGroup]).toEqual([areOneRun, areOneRun]);
});

test("the oldest row and the first of each day carry a heading", () => {
  const rows = rowsOf([{ serverTs: NOON }, { serverTs: LATE }, { serverTs: LATE + 60_000 }]);
  expect(rows.map(({ dayLabel }) => dayLabel !== null)).toEqual([true, false, true]);
});

test("a group welcomes me under the last notice that brought me in", () => {
  const added = (userId: string): Partial<Message> => ({
    kind: "system",
    content: { type: "system", event: "member.added", actorId: "ben", userId },
  });
  const welcome = { text: "Be kind", group: "Hikers" };
  // Both of the first two notices match me. The page is searched from the newest, so the second
  // one carries the welcome and the first stays without.
  const rows = rowsOf([added("me"), added("me"), added("cy")], { welcome });
  expect(rows.map((row) => row.welcome)).toEqual([undefined, welcome, undefined]);
});

/**
 * Has received and read up to 9, past the default message's 5. The cases lower a mark to 4, just
 * short of it, to make this person lag behind.
 */
const reader = { leftAt: null, joinedAt: 0, deliveredSeq: 9, readSeq: 9 };

test.each<[string, Partial<Message>, Partial<ConversationMember>[], string]>([
  ["on its way", { status: "pending", seq: null }, [reader], "pending"],
  ["refused", { status: "failed", seq: null }, [reader], "failed"],
  ["taken back after that", { status: "failed", seq: null, deletedAt: NOON }, [reader], "sent"],
  ["read by all", {}, [reader, reader], "read"],
  ["read by one of two", {}, [reader, { ...reader, readSeq: 4 }], "delivered"],
  ["with somebody who hides it", {}, [{ ...reader, readSeq: null }], "delivered"],
  ["not with everybody", {}, [reader, { ...reader, deliveredSeq: 4, readSeq: 4 }], "sent"],
  ["older than all others' time in the chat", {}, [{ ...reader, joinedAt: NOON + 1 }], "sent"],
])("a message %s counts as such", (_name, message, others, receipt) => {
  expect(receiptOf(messageWith(message), others as ConversationMember[])).toBe(receipt);
});

function rowsOf(messages: Partial<Message>[], around = {}) {
  // The index becomes the id, so every row can be told apart. It stands before the spread, which
  // lets a case set its own.
  const page = messages.map((fields, index): MessageEntry => {
    return { message: messageWith({ id: String(index), ...fields }), reactions: [], replyTo: null };
  });
  // `reverse` turns the page round in place, which is harmless as `map` has just made it.
  return messageRows(page.reverse(), { ...nothingAround, ...around });
}

function messageWith(fields: Partial<Message>): Message {
  const sent = {
    senderId: "me",
    kind: "text",
    content: {},
    seq: 5,
    status: "sent",
    deletedAt: null,
  } as const;
  // The fields come last, so that an explicit null, as in `serverTs: null`, replaces the default.
  return { ...sent, clientTs: NOON, serverTs: NOON, ...fields } as Message;
}
