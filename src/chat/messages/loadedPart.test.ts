/*
 * Checks how the loaded part of a chat is sized, moved and kept, against an in-memory database
 * with one chat of 1,200 messages. Each id is the sequence number as text, so expected places come
 * from plain arithmetic. The tests share that database: the second group changes the read mark,
 * and the last test hides a message, so their order matters.
 */
import { eq } from "drizzle-orm";
import { expect, test } from "vitest";
import { getMessage, listMessages } from "../../db/messageQueries";
import { openDatabase } from "../../db/openDatabase";
import { conversations, messages } from "../../db/schema/chats";
import { addChat, addMessage, ME } from "../../db/testing/rows";
import {
  firstLookAt,
  growNewer,
  growOlder,
  type LoadedPart,
  limitWith,
  MOST_ROWS,
  partReaching,
} from "./loadedPart";

const COUNT = 1200;
const { db } = openDatabase(":memory:");
addChat(db, "chat");
db.transaction((tx) => {
  for (let seq = 1; seq <= COUNT; seq++) addMessage(tx, String(seq), seq);
});
const NEWEST: LoadedPart = { limit: 50, upTo: null };

// Past the 50 already loaded, 25 rows of margin are added and the sum is rounded up to whole
// pages: 75 + 25 = 100 stays at 100, but 76 + 25 = 101 needs 150.
test.each([
  [50, 50],
  [51, 100],
  [75, 100],
  [76, 150],
  [130, 200],
])("a message at place %i from the newest loads %i", (position, limit) => {
  const message = getMessage(db, String(COUNT + 1 - position))!;
  expect(partReaching(db, message, NEWEST)).toEqual({ limit, upTo: null });
});

test.each([
  [7, 50, null],
  [8, 50, COUNT - 7],
  [130, 200, COUNT - 129],
])("with %i unread messages a chat opens with %i loaded, at %s", (unread, limit, seq) => {
  db.update(conversations)
    .set({ myReadSeq: COUNT - unread })
    .run();
  const { target, ...firstLook } = firstLookAt(db, "chat", ME, undefined);
  expect(firstLook).toMatchObject({ limit, upTo: null, firstUnreadId: String(COUNT - unread + 1) });
  expect(target?.messageId).toBe(seq === null ? undefined : String(seq));
});

test("however far somebody reads, the loaded part stays small and without gaps", () => {
  let part = partReaching(db, getMessage(db, "600")!, NEWEST);
  expect(seqsOf(part)).toContain(600);
  // The jump to 600 loads 551 to 650. Six turns grow that to 400 rows; then each turn moves the
  // newest end down by 50, until the rows settle at 1 to 350.
  for (let turn = 0; turn < 20; turn++)
    part = growOlder(part, listMessages(db, "chat", pageOf(part)).reverse());
  expect(seqsOf(part)[0]).toBe(1);
  expect(seqsOf(part).length).toBeLessThanOrEqual(MOST_ROWS);
  for (let turn = 0; turn < 40; turn++) part = growNewer(db, "chat", part, seqsOf(part));
  expect(part.upTo).toBeNull();
  expect(seqsOf(part).at(-1)).toBe(COUNT);
});

test("what is being read stays loaded when the oldest message disappears", () => {
  const oldest = getMessage(db, String(COUNT - 95))!;
  db.update(messages).set({ hiddenLocally: true }).where(eq(messages.id, oldest.id)).run();
  // The hidden message was the 96th from the newest, so 95 rows remain after its place. Reading
  // above keeps all of them, although the limit is 50.
  expect(limitWith(db, "chat", NEWEST, oldest, true)).toBe(95);
});

function pageOf({ limit, upTo }: LoadedPart) {
  return { limit, ...(upTo && { upTo }) };
}

function seqsOf(part: LoadedPart) {
  return listMessages(db, "chat", pageOf(part))
    .map(({ message }) => message.seq)
    .reverse();
}
