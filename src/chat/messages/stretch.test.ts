/*
 * Checks how a stretch of a chat is opened, reached and grown at either end, with 1,200 messages
 * in an in-memory database that all tests share. Growing takes the rows of the stretch as they are
 * now, so `seqsOf` and `pageOf` read them from the database again after each step.
 */
import { expect, test } from "vitest";
import { getMessage, listMessages } from "../../db/messageQueries";
import { openDatabase } from "../../db/openDatabase";
import { conversations } from "../../db/schema/chats";
import { addChat, addMessage, ME } from "../../db/testing/rows";
import { growNewer, growOlder, MOST_ROWS, openingOf, type Stretch, stretchReaching } from "./stretch";

const COUNT = 1200;
const { db } = openDatabase(":memory:");
addChat(db, "chat");
db.transaction((tx) => {
  for (let seq = 1; seq <= COUNT; seq++) addMessage(tx, String(seq), seq);
});
const NEWEST: Stretch = { limit: 50, upTo: null };

test.each([
  [50, 50],
  [51, 100],
  [75, 100],
  [76, 150],
  [130, 200],
])("a message at place %i from the newest loads %i", (position, limit) => {
  const message = getMessage(db, String(COUNT + 1 - position))!;
  expect(stretchReaching(db, message, NEWEST)).toEqual({ limit, upTo: null });
});

// With 8 unread the first of them is 1193 and has the required 7 messages after it, so the chat
// opens there. With 7 it is 1194, only 6 follow, and there is no target.
test.each([
  [7, 50, null],
  [8, 50, COUNT - 7],
  [130, 200, COUNT - 129],
])("with %i unread messages a chat opens with %i loaded, at %s", (unread, limit, seq) => {
  db.update(conversations)
    .set({ myReadSeq: COUNT - unread })
    .run();
  const { target, ...opening } = openingOf(db, "chat", ME, undefined);
  expect(opening).toMatchObject({ limit, upTo: null, firstUnreadId: String(COUNT - unread + 1) });
  expect(target?.messageId).toBe(seq === null ? undefined : String(seq));
});

test("however far somebody reads, the loaded part stays small and without gaps", () => {
  let stretch = stretchReaching(db, getMessage(db, "600")!, NEWEST);
  expect(seqsOf(stretch)).toContain(600);
  // The database gives the newest first, but `growOlder` counts from the end of an oldest-first
  // list to find its new newest message.
  for (let turn = 0; turn < 20; turn++)
    stretch = growOlder(stretch, listMessages(db, "chat", pageOf(stretch)).reverse());
  expect(seqsOf(stretch)[0]).toBe(1);
  expect(seqsOf(stretch).length).toBeLessThanOrEqual(MOST_ROWS);
  // Reading up has left `upTo` at 350. Seventeen turns of 50 bring it to 1200, the next finds no
  // place further on and sets null, and the rest change nothing.
  for (let turn = 0; turn < 40; turn++) stretch = growNewer(db, "chat", stretch, seqsOf(stretch));
  expect(stretch.upTo).toBeNull();
  expect(seqsOf(stretch).at(-1)).toBe(COUNT);
});

function pageOf({ limit, upTo }: Stretch) {
  return { limit, ...(upTo && { upTo }) };
}

function seqsOf(stretch: Stretch) {
  return listMessages(db, "chat", pageOf(stretch))
    .map(({ message }) => message.seq)
    .reverse();
}
