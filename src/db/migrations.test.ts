/*
 * Runs the migrations against SQLite databases in memory and checks both the schema they end with
 * and the rows they carry over. Most tests of old data go the same way: databaseAt builds a
 * database that stops at an earlier step, raw SQL fills it as that version would have, and migrate
 * runs the remaining steps on the same connection. The raw SQL is needed because the schema
 * objects know the newest columns, which an old database lacks. Results are then read through
 * those objects, or with SQL where the search index or SQLite's own catalogue is meant. Each test
 * opens its own connection, so no rows pass between them.
 */
import { is, sql } from "drizzle-orm";
import { getTableConfig, SQLiteTable } from "drizzle-orm/sqlite-core";
import { expect, test, vi } from "vitest";
import { openConnection } from "../platform/database";
import { chatsMissingPlanLists, isFirstPlanListHere } from "../sync/plans/planLists";
import { type AppDatabase, handleOver } from "./handle";
import { MIGRATIONS, type MigrationSet, migrateNow } from "./migrations";
import { openDatabase } from "./openDatabase";
import * as chats from "./schema/chats";
import * as encryption from "./schema/encryption";
import * as places from "./schema/places";
import * as queues from "./schema/queues";

/**
 * The schema modules may export more than tables, so whatever is not an SQLiteTable is dropped.
 * The spread merges by export name: if two modules used the same one, the later would hide the
 * earlier. A table from a further schema module has to be added here, or the first test finds it
 * in the database with no definition.
 */
const definitions = Object.values({ ...chats, ...encryption, ...places, ...queues })
  .filter((value) => is(value, SQLiteTable))
  .map(getTableConfig);

test("the migrations make exactly the tables that the code reads and writes", () => {
  // Nothing is migrated by hand here: the test counts on openDatabase to hand back a database with
  // every step applied.
  const { db } = openDatabase(":memory:");
  // Left out are the search index with the tables FTS5 keeps beside it, SQLite's own ones such as
  // sqlite_sequence, which AUTOINCREMENT in message_edits brings about, and names with two leading
  // underscores, such as __drizzle_migrations. In LIKE an underscore stands for any character, so
  // without the escape the last pattern would shut out every name of two or more characters.
  const tables = db.all<{ name: string }>(
    sql`SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'messages_fts%'
      AND name NOT LIKE 'sqlite_%' AND name NOT LIKE '\\_\\_%' ESCAPE '\\' ORDER BY name`,
  );
  // Compares in both directions: a table without a definition fails as much as a definition
  // without a table. Both sides are sorted by name, so the order in which tables were made has no
  // part in it.
  expect(tables.map((table) => table.name)).toEqual(definitions.map((table) => table.name).sort());

  for (const { name, columns, primaryKeys } of definitions) {
    // A key over several columns is declared on the table and not on its columns, so it has to be
    // gathered separately. For conversation_members this gives conversation_id and user_id, while
    // a key of one column shows up as column.primary below.
    const keys = primaryKeys.flatMap((key) => key.columns.map((column) => column.name));
    // The list keeps the order of the definition and is compared as an array. Since ALTER TABLE
    // puts a new column last, a new column belongs at the end of its definition too, even where
    // another place would read better.
    const defined = columns.map((column) => ({
      name: column.name,
      type: column.getSQLType().toUpperCase(),
      notnull: Number(column.notNull),
      dflt_value: defaultOf(column.default),
      isKey: column.primary || keys.includes(column.name),
    }));
    const made = db
      .all<{ name: string; type: string; notnull: number; dflt_value: string | null; pk: number }>(
        // Own keys stood in "live_keys" until they got a table of their own.
        sql`SELECT * FROM pragma_table_xinfo(${name}) WHERE NOT (${name} = 'live_keys' AND name = 'signing_secret')
          ORDER BY cid`,
      )
      .map(({ name, type, notnull, dflt_value, pk }) => ({ name, type, notnull, dflt_value, isKey: pk > 0 }));
    // The name stands on both sides only so that a failure tells which table differs.
    expect({ name, columns: made }).toEqual({ name, columns: defined });
  }
});

test("a database from an early version keeps every row", () => {
  // Step 9 is the last before moments is remade in 0010. The search index is remade later still,
  // in 0012, and the marks come in 0019, so one old database covers all three.
  const { db, migrate } = databaseAt(9);
  // The two rows differ in what may be null, so a copy that mixed up columns or lost a null would
  // show.
  db.run(sql`INSERT INTO moments (id, user_id, blob_id, caption, created_at, expires_at, viewed, view_count)
    VALUES ('m1', 'ana', 'b1', 'Beach', 1, 2, 1, 7), ('m2', 'ben', 'b2', NULL, 3, 4, 0, NULL)`);
  // Each row stands for one case in the conditions of 0012 and 0019: deleted, starred, hidden by
  // hand, hidden with an expiry time, and none of these. They get the rowids 1 to 5 in this order,
  // which the search check below depends on.
  db.run(sql`INSERT INTO messages (id, conversation_id, sender_id, kind, content, client_ts, starred_at, hidden_locally, deleted_at, expires_at)
    VALUES ('gone', 'c', 'ana', 'text', '{}', 1, NULL, 0, 5, NULL), ('starred', 'c', 'ana', 'text', '{}', 2, 9, 0, NULL, NULL),
      ('hidden', 'c', 'ana', 'text', '{}', 3, NULL, 1, NULL, NULL), ('expired', 'c', 'ana', 'text', '{}', 4, NULL, 1, NULL, 5),
      ('plain', 'c', 'ana', 'text', '{}', 5, NULL, 0, NULL, NULL)`);
  // Two entries for the same message, with rowids 1 and 4: 0012 keeps the one with the highest
  // rowid, here "newer words". The entries of the deleted and the hidden message hold the searched
  // word too, so they would turn up if they were carried over.
  db.run(sql`INSERT INTO messages_fts (message_id, conversation_id, body)
    VALUES ('plain', 'c', 'older words'), ('gone', 'c', 'words'), ('hidden', 'c', 'words'), ('plain', 'c', 'newer words')`);

  migrate(MIGRATIONS);

  // The copy in 0010 names neither kind nor audience, so both come from the column defaults,
  // "photo" and "everyone". toMatchObject leaves further columns unchecked, yet the number of rows
  // must still be two.
  expect(db.select().from(places.moments).all()).toMatchObject([
    {
      id: "m1",
      blobId: "b1",
      caption: "Beach",
      viewed: true,
      viewCount: 7,
      kind: "photo",
      audience: "everyone",
    },
    {
      id: "m2",
      blobId: "b2",
      caption: null,
      viewed: false,
      viewCount: null,
      kind: "photo",
      audience: "everyone",
    },
  ]);
  // Joining by rowid shows that the index now shares its rowids with messages. In the old index
  // "newer words" had rowid 4, which in messages belongs to "expired"; after 0012 it has 5, that
  // of "plain", and the copy in 0028 must keep it.
  expect(
    db.all(sql`SELECT id, body FROM messages_fts JOIN messages ON messages.rowid = messages_fts.rowid
      WHERE messages_fts MATCH 'words'`),
  ).toEqual([{ id: "plain", body: "newer words" }]);
  // The column starts as true for every row, and 0019 then sets it to 0 for stars and for messages
  // hidden by hand. "expired" is hidden as well, but its expires_at of 5 keeps it out, and "gone"
  // is neither starred nor hidden.
  const unsaved = db.all<{ id: string }>(sql`SELECT id FROM messages WHERE marks_backed_up = 0 ORDER BY id`);
  expect(unsaved.map((row) => row.id)).toEqual(["hidden", "starred"]);
});

test("shares of one's own go on, sealed or in the clear as they began", () => {
  // Step 28 is the last before own_shares exists, so one's own shares are still spread over
  // live_shares, live_keys and an entry in kv.
  const { db, migrate } = databaseAt(28);
  // The chats have to come first, because live_keys refers to them by foreign key.
  db.run(sql`INSERT INTO conversations (id, kind, created_at, updated_at)
    VALUES ('sealed', 'group', 1, 1), ('plain', 'group', 1, 1), ('over', 'group', 1, 1)`);
  // No share for "over": that chat has only a key left, and an answer in kv. Ben's share in
  // "plain" is there to show that somebody else's share isn't taken for one's own.
  db.run(sql`INSERT INTO live_shares (user_id, conversation_id, started_at, expires_at, device_id)
    VALUES ('ana', 'sealed', 5, NULL, 'phone'), ('ana', 'plain', 6, 99, 'phone'), ('ben', 'plain', 7, 99, 'his')`);
  // Without a column list the values follow the order of the CREATE TABLE in 0017, so the sixth is
  // signing_secret. A key with a secret counts as one's own; Ben's has NULL there and must stay
  // where it is.
  db.run(sql`INSERT INTO live_keys VALUES ('ana', 'sealed', 'k', 'key', 'public', 'secret', 5),
    ('ana', 'over', 'k', 'key', 'public', 'secret', 1), ('ben', 'plain', 'his', 'key', 'public', NULL, 7)`);
  // Only "agreed" makes a share in the clear, and only where the owner also has a row in
  // live_shares. So "plain" qualifies, "over" has no share to join, and "asked" leaves the row of
  // "sealed" as the first INSERT wrote it.
  db.run(sql`INSERT INTO kv (key, value)
    VALUES ('owner', 'ana'), ('location.plain', '{"plain":"agreed","over":"agreed","sealed":"asked"}')`);

  migrate(MIGRATIONS);
  const share = { userId: "ana", deviceId: "phone", isSettled: true };
  // The time limit and the start come from live_shares, while madeAt is the created_at of the key.
  // The sealed share starts with empty lists of people and devices, and the plain one has no key
  // at all. toEqual also makes sure that "over" left no row behind.
  expect(db.select().from(places.ownShares).all()).toEqual([
    {
      ...{ ...share, conversationId: "sealed", until: null, startedAt: 5, isPlain: false },
      key: {
        ...{ madeAt: 5, people: [], devices: [], keyId: "k", key: "key" },
        ...{ signingPublic: "public", signingSecret: "secret" },
      },
    },
    { ...share, conversationId: "plain", until: 99, startedAt: 6, isPlain: true, key: null },
  ]);
  // The step deletes every key with a secret, including that of "over", which was not carried into
  // own_shares because its share had ended.
  expect(db.select().from(encryption.liveKeys).all()).toMatchObject([{ userId: "ben" }]);
});

test("who was in a chat before this was noted may read on from when they joined", () => {
  const { db, migrate } = databaseAt(28);
  // "gone" has a left_at, so 0030 must pass over this row. The other two joined at different
  // times, which shows that since is taken from each member and is not one time for all.
  db.run(sql`INSERT INTO conversation_members (conversation_id, user_id, joined_at, left_at)
    VALUES ('c', 'ana', 1, NULL), ('c', 'ben', 5, NULL), ('c', 'gone', 2, 3)`);
  migrate(MIGRATIONS);
  expect(db.select().from(encryption.chatReaders).all()).toMatchObject([
    { userId: "ana", since: 1, until: null },
    { userId: "ben", since: 5, until: null },
  ]);
});

test("whatever an earlier version knew of a chat's plans, their list comes anew, and balances stay until then", () => {
  // Step 31 is the last before 0032 writes its "outdatedPlans:" entries into kv.
  const { db, migrate } = databaseAt(31);
  // One chat for each outcome: "c" has plans but no expenses, "paid" has both, "empty" has no
  // plan, and "over" was left. The last two must get no entry, since the step starts from plans
  // and skips chats that were left.
  db.run(sql`INSERT INTO conversations (id, kind, created_at, updated_at, "left")
    VALUES ('c', 'group', 1, 1, 0), ('paid', 'group', 1, 1, 0), ('empty', 'group', 1, 1, 0), ('over', 'group', 1, 1, 1)`);
  // "c" has two plans on purpose: the step groups by chat, and without that the second would be a
  // second entry under the same key.
  db.run(sql`INSERT INTO plans (id, conversation_id, title, currency, created_at, updated_at)
    VALUES ('p1', 'c', 'Lisbon', 'EUR', 1, 1), ('p2', 'c', 'Porto', 'EUR', 1, 1), ('p3', 'over', 'Faro', 'EUR', 1, 1),
      ('p4', 'paid', 'Rome', 'EUR', 1, 1)`);
  // Any expense makes the step store an object in place of the JSON null that "c" gets. Here
  // newestEntryAt becomes 5, the expense's created_at, and message is null because the chat holds
  // no messages.
  db.run(sql`INSERT INTO plan_expenses
      (id, plan_id, conversation_id, kind, title, amount_minor, paid_by, split_mode, parts, spent_on, created_at, updated_at)
    VALUES ('e', 'p4', 'paid', 'expense', 'Dinner', 1, 'ana', 'equal', '[]', '2026-01-01', 5, 5)`);
  migrate(MIGRATIONS);
  expect(chatsMissingPlanLists(db)).toEqual(["c", "paid"]);
  // Both chats wait for a list, but the stored values tell them apart: null for "c", an object for
  // "paid". The balances of "paid" hang on that difference.
  expect(["c", "paid"].map((id) => isFirstPlanListHere(db, id))).toEqual([false, true]);
});

test("what could not be sent before goes back to where it was written", () => {
  const { db, migrate } = databaseAt(31);
  // 0033 gives an unsent message the highest seq among those written no later than itself. For
  // "failed", written at 20, that is 1, so its place is 1.5, between the places 1 and 2. "going"
  // gets 1 as well, but a pending message doesn't use it and takes the large fallback at the end.
  db.run(sql`INSERT INTO messages (id, conversation_id, sender_id, kind, content, seq, client_ts, status)
    VALUES ('first', 'c', 'ana', 'text', '{}', 1, 10, 'sent'), ('last', 'c', 'ana', 'text', '{}', 2, 30, 'sent'),
      ('failed', 'c', 'me', 'text', '{}', NULL, 20, 'failed'), ('going', 'c', 'me', 'text', '{}', NULL, 15, 'pending')`);
  migrate(MIGRATIONS);
  const { id, place } = chats.messages;
  // place is worked out by SQLite from seq, status and written_after, so sorting by it tests the
  // expression in the migration and not code of the app. "going" comes last though its client_ts
  // of 15 is earlier than that of "failed".
  const inOrder = db.select({ id }).from(chats.messages).orderBy(place).all();
  expect(inOrder.map((row) => row.id)).toEqual(["first", "failed", "last", "going"]);
});

test("a migration that breaks off leaves nothing, and runs whole the next time", () => {
  const { db, migrate } = databaseAt(3);
  // Goes up to 5, so the steps 4 and 5 are both due and the first of them breaks.
  const broken = upTo(5);
  // The bad statement comes after the real ones, so moments, pins and the new columns have been
  // made by the time it fails. Changing the set here doesn't touch MIGRATIONS, because upTo copies
  // the object that holds the SQL.
  broken.migrations.m0004 += "\n--> statement-breakpoint\nINSERT INTO nowhere VALUES (1)";

  expect(() => migrate(broken)).toThrow();
  // pins is made in that same step 0004, so it can only be missing if the whole step was rolled
  // back.
  expect(() => db.run(sql`SELECT * FROM pins`)).toThrow();

  // Had any table or column of 0004 stayed behind, its CREATE TABLE or ALTER TABLE would now fail
  // because the name is taken.
  migrate(MIGRATIONS);
  // The second run must find nothing to do: every step is recorded by then, and making the tables
  // twice would throw.
  migrate(MIGRATIONS);
  expect(db.select().from(chats.pins).all()).toEqual([]);
  // One record for each step, which rules out a trace of the failed attempt as well as a second
  // record from the repeated run.
  expect(db.all(sql`SELECT 1 FROM __drizzle_migrations`)).toHaveLength(MIGRATIONS.journal.entries.length);
});

test("a new file gets them all in one transaction: somebody waits for the first page", () => {
  // Opens the bare connection and calls migrateNow itself, since the spy has to be in place before
  // the first statement runs. The spy still passes each call on, so the migrations really take
  // place.
  const connection = openConnection(":memory:");
  const run = vi.spyOn(connection, "run");
  migrateNow(
    connection,
    handleOver(() => connection),
    MIGRATIONS,
  );
  // Looks only at the start of a statement, so the BEGIN inside the CREATE TRIGGER statements
  // isn't counted. One transaction for each step would give one call per step in place of one for
  // all.
  expect(run.mock.calls.filter(([statement]) => /^begin/i.test(statement))).toHaveLength(1);
});

test("what belongs to a message, chat or moment goes with it", () => {
  const { db } = openDatabase(":memory:");
  // A table name can't be a bound parameter, hence sql.raw. It goes into the SQL as it is, so pass
  // only names written out in this test.
  const count = (table: string) => db.get<{ n: number }>(sql.raw(`SELECT count(*) AS n FROM ${table}`)).n;
  // The "as const" keeps kind as the literal "text"; as a plain string it would not fit a column
  // typed with a fixed set of kinds.
  const message = { conversationId: "c", senderId: "ana", kind: "text", content: {}, clientTs: 1 } as const;
  db.insert(chats.messages)
    .values([
      { ...message, id: "a" },
      { ...message, id: "b" },
    ])
    .run();
  // Two messages with one edit and one reaction each: "a" will be marked as deleted and "b"
  // removed as a row, which are separate ways for its belongings to go.
  db.run(sql`INSERT INTO message_edits (message_id, content) VALUES ('a', '{}'), ('b', '{}')`);
  db.run(sql`INSERT INTO sealed_reactions (id, conversation_id, message_id, user_id, sealed, created_at)
    VALUES ('r1', 'c', 'a', 'ben', '{}', 1), ('r2', 'c', 'b', 'ben', '{}', 1)`);
  // This row must be there before the key in live_keys, and the moment before its seal, as both
  // refer to their parent by foreign key.
  db.run(sql`INSERT INTO conversations (id, kind, created_at, updated_at) VALUES ('c', 'direct', 1, 1)`);
  db.run(sql`INSERT INTO live_keys VALUES ('ben', 'c', 'k', 'x', 'y', NULL, 1)`);
  db.run(sql`INSERT INTO moments (id, user_id, created_at, expires_at) VALUES ('m', 'ben', 1, 2)`);
  db.run(sql`INSERT INTO moment_seals (moment_id, user_id, item) VALUES ('m', 'ben', '{}')`);

  // Only sets deleted_at, so the row of "a" stays. The two triggers on that column clear its edit
  // and its reaction, and what belongs to "b" must be left alone: one of each remains.
  db.update(chats.messages).set({ deletedAt: 5 }).where(sql`id = 'a'`).run();
  expect([count("message_edits"), count("sealed_reactions")]).toEqual([1, 1]);
  // Removing the rows takes the edit of "b" along by trigger. Its reaction has no such trigger on
  // messages and stays until the chat goes.
  db.delete(chats.messages).run();
  // Two mechanisms at once: a trigger clears sealed_reactions, while live_keys depends on ON
  // DELETE CASCADE, which SQLite follows only while foreign keys are switched on for the
  // connection.
  db.delete(chats.conversations).run();
  db.delete(places.moments).run();
  expect(["message_edits", "sealed_reactions", "live_keys", "moment_seals"].map(count)).toEqual([0, 0, 0, 0]);
});

test("a full disk keeps nobody from their chats: what only makes the app quicker waits for room", () => {
  // Step 27 is the last before 0028, the one marked canWait, which needs room for a second search
  // index.
  const { db, migrate } = databaseAt(27);
  // Five thousand different words make the index large enough that a copy doesn't fit into the ten
  // pages left below.
  const text = Array.from({ length: 5000 }, (_, index) => `word${index}`).join(" ");
  db.run(sql`INSERT INTO messages_fts (message_id, conversation_id, body) VALUES ('m', 'c', ${text})`);
  const { size } = db.get<{ size: number }>(sql`SELECT page_count AS size FROM pragma_page_count`);
  db.run(sql.raw(`PRAGMA max_page_count = ${size + 10}`));
  const found = () => db.all(sql`SELECT message_id FROM messages_fts WHERE messages_fts MATCH 'word77'`);

  // Must not throw, although 0028 runs out of room.
  migrate(MIGRATIONS);
  // The old index must still answer: 0028 drops it only after the copy, and a step that breaks off
  // has to take back everything it did.
  expect(found()).toHaveLength(1);
  expect(hasQuickSearch(db)).toBe(false);
  db.run(sql`PRAGMA max_page_count = 100000`);
  // The step that waited gets its turn on a later run, once there is room. A runner that looked
  // only at the newest recorded time would pass over it, since the steps after it have later
  // times.
  migrate(MIGRATIONS);
  expect(found()).toHaveLength(1);
  expect(hasQuickSearch(db)).toBe(true);
});

function hasQuickSearch(db: AppDatabase) {
  // Tells the two versions of the index apart by the stored CREATE statement: only the one from
  // 0028 has the prefix option, and the rename to messages_fts keeps it.
  return (
    db.all(sql`SELECT 1 FROM sqlite_schema WHERE name = 'messages_fts' AND sql LIKE '%prefix%'`).length > 0
  );
}

/**
 * lastMigration is the number in the tag and is included: databaseAt(9) has the steps 0000 to
 * 0009. The returned migrate closes over the same connection, which it must, because a database in
 * memory exists only within the connection that opened it.
 */
function databaseAt(lastMigration: number): { db: AppDatabase; migrate: (set: MigrationSet) => void } {
  const connection = openConnection(":memory:");
  const db = handleOver(() => connection);
  migrateNow(connection, db, upTo(lastMigration));
  return { db, migrate: (set) => migrateNow(connection, db, set) };
}

function upTo(last: number): MigrationSet {
  // slice leaves out its end, hence the + 1: upTo(5) gives six entries, 0 to 5.
  const entries = MIGRATIONS.journal.entries.slice(0, last + 1);
  // The shortened journal decides which steps run; the SQL of the later ones stays in the set
  // unused. Both levels are copied, so a test may change the SQL of a step without changing it for
  // the tests that follow.
  return { journal: { ...MIGRATIONS.journal, entries }, migrations: { ...MIGRATIONS.migrations } };
}

/**
 * Writes a default the way SQLite reports it, which is the source text of the DEFAULT clause and
 * not its value. A migration therefore has to spell it as the schema does: DEFAULT 0 for a column
 * whose default is false would fail the comparison, though SQLite stores the same number.
 */
function defaultOf(value: unknown) {
  if (value === undefined) return null;
  if (typeof value === "string") return `'${value}'`;
  // A list is stored as JSON text, so an empty array becomes '[]' in quotes, as in the links
  // column of 0007. Numbers and booleans stand bare: 0 gives 0 and false gives false.
  return Array.isArray(value) ? `'${JSON.stringify(value)}'` : String(value);
}
