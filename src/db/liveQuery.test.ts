/*
 * Runs LiveQuery without React, with fake timers and real writes to the shared database. A write
 * reaches the mounted query through the table listener, which sets a timer; advancing the clock
 * lets it run again, and repaint is called if the answer differs. The helper at the end has
 * already read once and mounted, so counts of query calls start at 1.
 */
import { eq } from "drizzle-orm";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { changesAt } from "./changeTimes";
import { type AppDatabase, db } from "./connection";
import { LiveQuery } from "./liveQuery";
import { users } from "./schema/chats";
import { kv } from "./schema/queues";
import type { TableName } from "./tableNames";

const LONGEST_DELAY_MS = 2 ** 31 - 1;
const allUsers = (db: AppDatabase) => db.select().from(users).orderBy(users.id).all();

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
  // The database outlives a single test, so the users are put back to the same three rows. Ordered
  // by id, ben is at index 1.
  db.delete(users).run();
  const person = { displayName: "", createdAt: 1, updatedAt: 1 };
  db.insert(users)
    .values(["ana", "ben", "eva"].map((id) => ({ ...person, id, username: id })))
    .run();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("one change repaints one row, and an equal write repaints nothing", () => {
  const { live, repaint, query } = shown(allUsers, ["users"]);
  const before = live.read([]);

  db.update(users).set({ bio: "Hi" }).where(eq(users.id, "ben")).run();
  vi.advanceTimersByTime(5);
  db.update(users).set({ city: "Bonn" }).where(eq(users.id, "ben")).run();
  // 5 + 11 ms reaches the 16 ms timer of the first write. The second write found that timer
  // pending and set none, so both cost one run.
  vi.advanceTimersByTime(11);
  expect([query.mock.calls.length, repaint.mock.calls.length]).toEqual([2, 1]);
  const after = live.read([]);
  expect(after[0]).toBe(before[0]);
  expect(after[1]).toMatchObject({ bio: "Hi", city: "Bonn" });
  expect(after[2]).toBe(before[2]);

  // The write still reports a change and the query runs a third time, but keepEqual returns the
  // previous list, so nothing is repainted.
  db.update(users).set({ bio: "Hi" }).where(eq(users.id, "ben")).run();
  vi.advanceTimersByTime(16);
  expect([query.mock.calls.length, repaint.mock.calls.length]).toEqual([3, 1]);
  expect(live.read([])).toBe(after);
});

test("a query that failed for other inputs never passes off the old answer as theirs", () => {
  const { live } = shown(allUsers, ["users"]);
  live.query = () => {
    throw new Error("Out of memory");
  };
  expect(() => live.read(["ben"])).toThrow("Out of memory");
  live.query = () => [];
  // Had the failed read already stored its inputs, this one would return the three old users
  // without running the query.
  expect(live.read(["ben"])).toEqual([]);
});

test("emptying a whole table is a change too; other tables are not", () => {
  const { live, query } = shown(allUsers, ["users"]);
  db.insert(kv).values({ key: "a", value: "b" }).onConflictDoNothing().run();
  vi.advanceTimersByTime(100);
  expect(query).toHaveBeenCalledTimes(1);

  // SQLite can clear a table without a WHERE in one go, without telling its update hook about
  // single rows, so this needs a case of its own.
  db.delete(users).run();
  vi.advanceTimersByTime(16);
  expect(live.read([])).toEqual([]);
});

test("a covered screen waits, and catches up with what concerns it when it shows again", () => {
  const { live, query, hide } = shown(allUsers, ["users"]);
  hide();
  db.update(kv).set({ value: "c" }).run();
  const hideAgain = live.mount();
  expect(query).toHaveBeenCalledTimes(1);

  hideAgain();
  db.delete(users).where(eq(users.id, "ana")).run();
  vi.advanceTimersByTime(100);
  expect(query).toHaveBeenCalledTimes(1);

  // Mounting compares the last change of the named tables with the count seen by the last run, and
  // refreshes at once, without a timer.
  live.mount();
  expect(live.read([])).toHaveLength(2);
});

test("a slow query shows a change at once, rests while changes pour in, and misses none", () => {
  // The query below pretends to take 60 ms by moving the system time; the rest is measured with
  // performance.now, so that has to follow the same clock.
  vi.spyOn(performance, "now").mockImplementation(() => Date.now());
  let count = 0;
  const { live, query, hide } = shown(() => {
    vi.setSystemTime(Date.now() + 60);
    return count;
  }, ["users"]);
  const change = () => {
    count++;
    db.update(users)
      .set({ bio: String(count) })
      .where(eq(users.id, "ben"))
      .run();
  };

  change();
  vi.advanceTimersByTime(16);
  expect(live.read([])).toBe(1);

  query.mockClear();
  // Each run adds 10 × 60 = 600 ms of rest, of which up to 1000 ms may be owed before runs are put
  // off. Without rest, these 3 seconds would bring about 150 runs.
  for (let step = 0; step < 300; step++) {
    change();
    vi.advanceTimersByTime(10);
  }
  expect(query.mock.calls.length).toBeLessThan(10);
  vi.advanceTimersByTime(1000);
  expect(live.read([])).toBe(count);

  change();
  vi.advanceTimersByTime(16);
  expect(live.read([])).toBe(count);
  hide();
});

test("an answer that the clock changes is refreshed just after that time, however far off", () => {
  // Further off than one timer can wait: the first fires 5000 ms early, finds the answer still
  // true and is followed by a second one of 5001 ms.
  const endsAt = 1000 + LONGEST_DELAY_MS + 5000;
  const { live, query } = shown(() => {
    changesAt(Date.now() < endsAt ? endsAt : null);
    // A later null must not wipe out the time reported before it.
    changesAt(null);
    return Date.now() < endsAt;
  }, []);
  vi.advanceTimersByTime(endsAt - 1000);
  expect(live.read([])).toBe(true);
  vi.advanceTimersByTime(1);
  expect(live.read([])).toBe(false);
  vi.advanceTimersByTime(LONGEST_DELAY_MS);
  // The first read, the early timer and the one just after the end; the last answer reports no
  // time, so no timer follows.
  expect(query).toHaveBeenCalledTimes(3);
});

function shown<Value>(run: (db: AppDatabase) => Value, tables: TableName[]) {
  const repaint = vi.fn();
  const query = vi.fn(run);
  const live = new LiveQuery<Value>(repaint);
  live.query = query;
  live.tables = tables;
  // Reading comes before mounting, since a refresh does nothing without a first answer.
  live.read([]);
  return { live, repaint, query, hide: live.mount() };
}
