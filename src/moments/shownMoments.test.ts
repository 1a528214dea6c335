/*
 * Fills a fresh in-memory database with moments and seals, then checks which of them
 * shownMomentGroups returns and in what order. The later tests hand those groups on to the reel,
 * to check where a person's moments open, who is played next and where deleting leaves the index.
 * Ids carry the person and the time, so the expected lists can be read without looking anything
 * up.
 */
import { beforeEach, expect, test } from "vitest";
import { withChangeTime } from "../db/changeTimes";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { momentSeals, type SealedMomentContent } from "../db/schema/encryption";
import { moments } from "../db/schema/places";
import type { SealedItem } from "../model/itemKeys";
import { shownMomentGroups } from "./shownMoments";
import { nextPerson, openReel, withoutMoment } from "./viewer/reel";

const NOW = 1_000_000;
const WORDS: SealedMomentContent = {
  ...{ kind: "text", caption: null, text: "Opened", background: "night" },
  ...{ width: null, height: null, file: null },
};

let db: AppDatabase;
beforeEach(() => {
  db = openDatabase(":memory:").db;
});

/** Named after its person and time: "ben 3". */
function add(id: string, { viewed = false, expiresAt = NOW + 500 } = {}) {
  const [userId, minute] = id.split(" ");
  db.insert(moments)
    .values({ id, userId, createdAt: Number(minute), expiresAt, viewed, blobId: null })
    .run();
}

/**
 * Null content stands for a moment that was not opened on this device. The item can stay an empty
 * object, because shownMomentGroups selects just the id and the content of a seal.
 */
function seal(momentId: string, content: SealedMomentContent | null) {
  const item = {} as SealedItem;
  db.insert(momentSeals)
    .values({ momentId, userId: momentId.split(" ")[0], item, content })
    .run();
}

/**
 * Reads the database anew at each call, so it has to come after the moments are added.
 */
const shown = () => shownMomentGroups(db, "me", NOW);
const ids = () => shown().map(({ moments }) => moments.map(({ id }) => id));

test("I come first, then who has something new, each by their newest moment", () => {
  for (const id of ["me 1", "ben 2", "ben 9", "cleo 3", "cleo 8"]) add(id);
  // Dan has the newest moment of all, yet having been viewed puts him behind ben and cleo.
  add("dan 10", { viewed: true });
  add("eve 7", { viewed: true });
  expect(ids()).toEqual([["me 1"], ["ben 2", "ben 9"], ["cleo 3", "cleo 8"], ["dan 10"], ["eve 7"]]);
});

test("what is over or not opened is left out before anything is sorted", () => {
  add("ben 2", { viewed: true });
  add("ben 9"); // would make him new, and first
  seal("ben 9", null);
  add("cleo 3");
  seal("cleo 3", WORDS);
  // Expiring exactly at NOW already counts as over.
  add("dan 4", { expiresAt: NOW });
  expect(ids()).toEqual([["cleo 3"], ["ben 2"]]);
  expect(shown()[0].moments[0]).toMatchObject({ text: "Opened", background: "night", sealed: true });
  expect(withChangeTime(shown).changesAt).toBe(NOW + 500);
});

test("a moment of my own that didn't open here is shown, so that I can delete it", () => {
  add("me 1");
  seal("me 1", null);
  expect(shown()[0].moments).toMatchObject([{ id: "me 1", sealed: true, picture: null }]);
});

test("one person after the other is played, as long as somebody has something new", () => {
  add("me 1");
  add("ben 8", { viewed: true });
  add("ben 9");
  for (const id of ["cleo 7", "dan 6"]) add(id);
  add("eve 5", { viewed: true });
  const groups = shown();
  const after = (userId: string, ...blocked: string[]) =>
    nextPerson(openReel(groups, userId), "me", (id) => blocked.includes(id));
  // Ben opens at his first new moment, the second of two. Eve has nothing new and starts from the
  // beginning.
  expect(openReel(groups, "ben").index).toBe(1);
  expect(openReel(groups, "eve").index).toBe(0);
  // After dan only eve is left, who has nothing new, so playing ends with null.
  expect(["me", "ben", "cleo", "dan", "eve"].map((userId) => after(userId))).toEqual([
    ...["ben", "cleo", "dan", null, null],
  ]);
  expect(after("ben", "cleo")).toBe("dan");
});

test.each([
  ["the first, while it is shown", 0, "ben 1", "ben 2"],
  ["the last, while it is shown", 2, "ben 3", "ben 2"],
  ["one that the person has left meanwhile", 2, "ben 1", "ben 3"],
])("after deleting %s, the right moment is on screen", (_, index, deleted, expected) => {
  for (const id of ["ben 1", "ben 2", "ben 3"]) add(id);
  // Without "ben 1", index 2 has to fall to 1 to stay on "ben 3". If "ben 3" itself goes, 1 is the
  // last index left.
  const reel = withoutMoment({ ...openReel(shown(), "ben"), index }, deleted);
  expect(reel.moments[reel.index].id).toBe(expected);
});
