import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync, type SQLInputValue } from "node:sqlite";
import { eq } from "drizzle-orm";
import { listConversations, totalUnread } from "../src/db/conversationQueries";
import type { AppDatabase } from "../src/db/handle";
import { listMessages, type Message } from "../src/db/messageQueries";
import { openDatabase } from "../src/db/openDatabase";
import { conversationMembers, conversations, messages, reactions, users } from "../src/db/schema/chats";
import { ftsSearch, ftsUpdate } from "../src/db/search";
import { openRecorded } from "../src/db/testing/recordStatements";
import { writeRows } from "../src/db/writeRows";
import { fastest, report } from "./report";

const CHATS = 1000;
const MESSAGES = 100_000;
const USERS = 200;
const NEW_MESSAGES = 10_000;
const GOAL = 1.3;

const START = Date.UTC(2026, 0, 1);
const ME = idOf("a", 0);
const WORDS =
  "see you at the station tonight bring some bread and wine we walk home later or take last train".split(" ");

/** The app's queries on a large account, against the same statements run bare on the same file. */
export function main() {
  const folder = mkdtempSync(join(tmpdir(), "tolvex-bench-"));
  const file = join(folder, "bench.db");
  const { db, close } = openDatabase(file);
  const bare = new DatabaseSync(file);
  try {
    fill(db);
    const compare = (name: string, query: (db: AppDatabase) => unknown) => {
      const [ms, floorMs] = fastest(() => query(db), bareRun(bare, file, query));
      report({ name, ms, floorMs, goal: GOAL });
    };
    compare(`Chat list of ${CHATS} chats`, (db) => listConversations(db, ME));
    compare("Unread total", (db) => totalUnread(db, ME));
    compare("50 of 100 messages of a chat, 100 times", (db) => {
      for (let chat = 0; chat < 100; chat++) listMessages(db, idOf("c", chat), { limit: 50 });
    });
    compare("Search for a rare word, 100 times", (db) => {
      for (let time = 0; time < 100; time++) ftsSearch(db, "zeppelin");
    });
    compare("Search for a common word", (db) => ftsSearch(db, "pizza"));
    compareWriting(db, bare);
  } finally {
    bare.close();
    close();
    rmSync(folder, { recursive: true });
  }
}

/** What the query asks of SQLite, ready to run again without the app's code. Contents are parsed here too. */
function bareRun(bare: DatabaseSync, file: string, query: (db: AppDatabase) => unknown) {
  const { connection, record } = openRecorded(file);
  const prepared = new Map<string, ReturnType<DatabaseSync["prepare"]>>();
  const runs = record(query).map(({ sql, params, rows }) => {
    const statement = prepared.get(sql) ?? bare.prepare(sql);
    statement.setReturnArrays(rows === "lists");
    prepared.set(sql, statement);
    const values = params as SQLInputValue[];
    const [first = {}] = statement.all(...values);
    return {
      statement,
      values,
      contents: Object.values(first).findIndex((value) => /^{/.test(String(value))),
    };
  });
  connection.close();
  return () => {
    for (const { statement, values, contents } of runs) {
      const rows = statement.all(...values) as unknown as string[][];
      if (contents >= 0) for (const row of rows) JSON.parse(row[contents]!);
    }
  };
}

/** Messages and what they are found by, against plain inserts of the same rows. */
function compareWriting(db: AppDatabase, bare: DatabaseSync) {
  const chat = idOf("c", CHATS);
  const rows = Array.from({ length: NEW_MESSAGES }, (_, index) => messageOf(MESSAGES + index, chat));
  const remove = () => {
    ftsUpdate(db, new Map(rows.map(({ id }) => [id, null])));
    db.delete(messages).where(eq(messages.conversationId, chat)).run();
  };
  const columns = "id, conversation_id, sender_id, seq, kind, content, client_ts, server_ts";
  const insert = bare.prepare(`insert into messages (${columns}) values (?, ?, ?, ?, ?, ?, ?, ?)`);
  const index = bare.prepare(
    "insert into messages_fts (rowid, message_id, conversation_id, body) values (?, ?, ?, ?)",
  );

  const [ms, floorMs] = fastest(
    { run: () => write(db, rows), after: remove },
    {
      run: () => {
        bare.exec("begin");
        for (const { id, conversationId, senderId, seq, kind, content, clientTs, serverTs } of rows) {
          const values = [
            id,
            conversationId,
            senderId,
            seq,
            kind,
            JSON.stringify(content),
            clientTs,
            serverTs,
          ];
          const { lastInsertRowid } = insert.run(...values);
          index.run(lastInsertRowid, id, conversationId, content.text);
        }
        bare.exec("commit");
      },
      after: remove,
    },
  );
  report({ name: `Write ${NEW_MESSAGES} messages with their search rows`, ms, floorMs, goal: GOAL });
}

function write(db: AppDatabase, rows: ReturnType<typeof messageOf>[]) {
  db.transaction((tx) => {
    writeRows(tx, messages, rows, { key: ["id"] });
    ftsUpdate(tx, new Map(rows.map(({ id, content }) => [id, content.text])));
  });
}

function fill(db: AppDatabase) {
  const people = Array.from({ length: USERS }, (_, index) => idOf("a", index));
  const chats = Array.from({ length: CHATS }, (_, index) => ({
    id: idOf("c", index),
    isGroup: index % 3 === 0,
  }));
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
      const others = Array.from(
        { length: isGroup ? 8 : 1 },
        (_, other) => 1 + ((index + other * 13) % (USERS - 1)),
      );
      return [0, ...others].map((user) => ({ conversationId: id, userId: people[user]!, joinedAt: START }));
    }),
  );
  const batch = 10_000;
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
function messageOf(number: number, conversationId: string) {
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

function idOf(kind: string, number: number) {
  return `${kind}0000000-0000-7000-8000-${String(number).padStart(12, "0")}`;
}
