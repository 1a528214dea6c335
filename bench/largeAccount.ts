/*
 * Builds a large account by arithmetic alone, so that each run measures the same data, and names
 * the queries to be timed on it. Ids are made from a letter and a number, which lets queries and
 * other benches name a row without looking it up. fill writes people, chats and members before the
 * messages, and reactions last.
 */
import { listConversations, totalUnread } from "../src/db/conversationQueries";
import type { AppDatabase } from "../src/db/handle";
import { listMessages, type Message } from "../src/db/messageQueries";
import { conversationMembers, conversations, messages, reactions, users } from "../src/db/schema/chats";
import { ftsIndex, ftsSearch } from "../src/db/search";
import { writeRows } from "../src/db/writeRows";

export const CHATS = 1000;
/**
 * Has to be a multiple of CHATS and of the batch in fill, which writes whole batches only.
 */
export const MESSAGES = 100_000;
const USERS = 200;

const START = Date.UTC(2026, 0, 1);
const ME = idOf("a", 0);
const WORDS =
  "see you at the station tonight bring some bread and wine we walk home later or take last train".split(" ");

/** What the app's screens ask of a large account. */
export const QUERIES: Record<string, (db: AppDatabase) => unknown> = {
  [`Chat list of ${CHATS} chats`]: (db) => listConversations(db, ME),
  "Unread total": (db) => totalUnread(db, ME),
  "50 of 100 messages of a chat, 100 times": (db) => {
    for (let chat = 0; chat < 100; chat++) listMessages(db, idOf("c", chat), { limit: 50 });
  },
  "Search for a rare word, 100 times": (db) => {
    // The word is in 84 of the 100,000 messages, those numbered 0, 1,200 and so on up to 99,600.
    for (let time = 0; time < 100; time++) ftsSearch(db, "zeppelin");
  },
  "Search for a common word": (db) => ftsSearch(db, "pizza"),
};

/**
 * Messages and their search rows share one transaction, so a failure leaves neither without the
 * other.
 */
export function write(db: AppDatabase, rows: ReturnType<typeof messageOf>[]) {
  db.transaction((tx) => {
    writeRows(tx, messages, rows, { key: ["id"] });
    ftsIndex(tx, new Map(rows.map(({ id, content }) => [id, content.text])));
  });
}

export function fill(db: AppDatabase) {
  const people = Array.from({ length: USERS }, (_, index) => idOf("a", index));
  const chats = Array.from({ length: CHATS }, (_, index) => ({
    id: idOf("c", index),
    isGroup: index % 3 === 0,
  }));
  // This gives 100 messages a chat, with seq from 1 to 100. Each fifth chat is read up to 90, the
  // others to the end.
  const perChat = MESSAGES / CHATS;
  writeRows(
    db,
    users,
    people.map((id, index) => ({
      ...{ id, username: `user${index}`, displayName: `User ${index}`, createdAt: START, updatedAt: START },
    })),
  );
  writeRows(
    db,
    conversations,
    chats.map(({ id, isGroup }, index) => ({
      ...{ id, kind: isGroup ? "group" : "direct", name: isGroup ? `Group ${index}` : null },
      ...{ createdAt: START, updatedAt: START, lastMessageAt: START + index },
      myReadSeq: index % 5 === 0 ? perChat - 10 : perChat,
    })),
  );
  writeRows(
    db,
    conversationMembers,
    chats.flatMap(({ id, isGroup }, index) => {
      // The remainder plus 1 lies between 1 and 199, so it never names user 0, who is put in front
      // below. Steps of 13 keep the eight of a group apart: chat 3 has the users 4, 17, 30 and so
      // on.
      const others = Array.from(
        { length: isGroup ? 8 : 1 },
        (_, other) => 1 + ((index + other * 13) % (USERS - 1)),
      );
      return [0, ...others].map((user) => ({ conversationId: id, userId: people[user]!, joinedAt: START }));
    }),
  );
  const batch = 10_000;
  // Messages are dealt out to the chats in turn. Number 1,005 goes to chat 5 and is its second,
  // with seq 2.
  for (let start = 0; start < MESSAGES; start += batch) {
    write(
      db,
      Array.from({ length: batch }, (_, index) =>
        messageOf(start + index, idOf("c", (start + index) % CHATS)),
      ),
    );
  }
  writeRows(
    db,
    reactions,
    Array.from({ length: MESSAGES / 10 }, (_, index) => ({
      ...{ messageId: idOf("e", index * 10), userId: people[1]!, emoji: "👍", createdAt: START },
    })),
  );
}

/** Every 14th message has the common word, one in 1,200 the rare one. */
export function messageOf(number: number, conversationId: string) {
  // Gives 4 to 16 words. The list has 19, a prime, so steps of 5 don't repeat a word within one
  // message. Number 1 becomes "some walk last the bread".
  const words = Array.from(
    { length: 4 + (number % 13) },
    (_, index) => WORDS[(number * 7 + index * 5) % WORDS.length],
  );
  if (number % 14 === 0) words.push("pizza");
  if (number % 1200 === 0) words.push("zeppelin");
  return {
    ...{ id: idOf("e", number), conversationId, senderId: idOf("a", number % USERS) },
    ...{ seq: Math.floor(number / CHATS) + 1, clientTs: START + number, serverTs: START + number },
    kind: "text",
    content: { type: "text", text: words.join(" ") },
  } satisfies Partial<Message>;
}

/**
 * The kind is one hex digit, which keeps the first group at eight. The kind "c" with 42 ends in
 * 000000000042 and can't meet an id of another kind.
 */
export function idOf(kind: string, number: number) {
  return `${kind}0000000-0000-7000-8000-${String(number).padStart(12, "0")}`;
}
