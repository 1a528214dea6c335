/*
 * Fills a database in a temporary folder and times the app's queries and writes on it. The floor
 * comes from a second connection to the same file, which runs the recorded statements without the
 * app's code. The order matters: openDatabase comes first, then the filling, and only then are the
 * queries recorded, so that they meet the full tables.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync, type SQLInputValue } from "node:sqlite";
import { eq } from "drizzle-orm";
import type { AppDatabase } from "../src/db/handle";
import { openDatabase } from "../src/db/openDatabase";
import { messages } from "../src/db/schema/chats";
import { ftsIndex } from "../src/db/search";
import { openRecorded } from "../src/db/testing/recordStatements";
import { CHATS, fill, idOf, MESSAGES, messageOf, QUERIES, write } from "./largeAccount";
import { fastest, report } from "./report";

const NEW_MESSAGES = 10_000;
const GOAL = 1.3;

/** The app's queries on a large account, against the same statements run bare on the same file. */
export function main() {
  const folder = mkdtempSync(join(tmpdir(), "tolvex-bench-"));
  const file = join(folder, "bench.db");
  const { db, close } = openDatabase(file);
  const bare = new DatabaseSync(file);
  try {
    fill(db);
    for (const [name, query] of Object.entries(QUERIES)) {
      // bareRun does its recording and preparing before fastest starts, so neither side is charged
      // for it.
      const [ms, floorMs] = fastest(() => query(db), bareRun(bare, file, query));
      report({ name, ms, floorMs, goal: GOAL });
    }
    compareWriting(db, bare);
  } finally {
    // Both connections close before their folder is removed, also when a query throws.
    bare.close();
    close();
    rmSync(folder, { recursive: true });
  }
}

/** What the query asks of SQLite, ready to run again without the app's code. Contents are parsed here too. */
function bareRun(bare: DatabaseSync, file: string, query: (db: AppDatabase) => unknown) {
  const { connection, record } = openRecorded(file);
  const prepared = new Map<string, ReturnType<DatabaseSync["prepare"]>>();
  // Runs the query once through a recording connection to learn its statements, their values and
  // the form of their rows.
  const runs = record(query).map(({ sql, params, rows }) => {
    // The same SQL is prepared once, however often the query sends it. A query that reads 100
    // chats in a loop then shares one statement with different values.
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
  // The filled messages end at number 99,999 and the chats at 999, so these ids are new and the
  // chat holds nothing else.
  const rows = Array.from({ length: NEW_MESSAGES }, (_, index) => messageOf(MESSAGES + index, chat));
  // Runs after each timed run, so that the next one can insert the same ids. The search rows go
  // first, while the messages they belong to are still there.
  const remove = () => {
    ftsIndex(db, new Map(rows.map(({ id }) => [id, null])));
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
        // One transaction around all rows, as write has it. Otherwise SQLite would commit after
        // each insert, and the floor would be far too high.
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
          // The search row takes the row id of its message, and only the plain text, where the
          // message itself stores the whole content as JSON.
          index.run(lastInsertRowid, id, conversationId, content.text);
        }
        bare.exec("commit");
      },
      after: remove,
    },
  );
  report({ name: `Write ${NEW_MESSAGES} messages with their search rows`, ms, floorMs, goal: GOAL });
}
