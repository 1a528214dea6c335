/*
 * Runs the preferences against a real database in memory: first what loading makes of damaged
 * records, then when the store writes. The store is shared by the whole module, so it is reset
 * after each test, before its database is closed.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { kv } from "../db/schema/queues";
import { DEFAULT_PREFS, loadPrefs, usePrefsStore, wallpaperIdFor } from "./prefs";

let database: ReturnType<typeof openDatabase>;

beforeEach(() => {
  database = openDatabase(":memory:");
});
afterEach(() => {
  usePrefsStore.getState().reset();
  database.close();
});

/**
 * A string is stored as it stands, so that broken JSON can get in; other values are serialized
 * first.
 */
function loaded(stored: unknown) {
  const value = typeof stored === "string" ? stored : JSON.stringify(stored);
  database.db.insert(kv).values({ key: "prefs", value }).run();
  return loadPrefs(database.db);
}

test.each([["not JSON"], ["null"], ["[]"], [{}]])("loads the defaults from %j", (stored) => {
  expect(loaded(stored)).toEqual(DEFAULT_PREFS);
});

// Among the refused: 1.2 is no offered text scale, the six quick reactions hold only five
// different ones, and a streak of 1.5 drops the whole `phraseCheck`, its valid `after` too.
test("drops what is damaged and keeps the rest", () => {
  const stored = {
    appLock: true,
    lockAfterSeconds: -5,
    wallpapers: { a: "stars", b: 3 },
    accent: "toString",
    bubbleColors: { a: "ocean", b: "mud" },
    textScale: 1.2,
    quickReactions: ["👍", "👍", "😂", "😮", "😢", "🔥"],
    phraseCheck: { after: 5, streak: 1.5 },
    lockedChats: ["a", 1],
    mediaKeepBytes: 100,
    skippedBuild: "42",
  };
  expect(loaded(stored)).toEqual({
    ...DEFAULT_PREFS,
    appLock: true,
    wallpapers: { a: "stars" },
    bubbleColors: { a: "ocean" },
    lockedChats: ["a"],
    skippedBuild: "42",
  });
});

test("stores changes from hydrate to reset", () => {
  const { set, setWallpaper, hydrate, reset } = usePrefsStore.getState();
  set({ appLock: true });
  hydrate(database.db);
  // The change made before `hydrate` was never stored, and loading replaces it.
  expect(usePrefsStore.getState().appLock).toBe(false);

  set({ defaultWallpaper: "stars" });
  setWallpaper("a", "waves");
  setWallpaper("b", "none");
  setWallpaper("a", null);
  const stored = loadPrefs(database.db);
  expect(stored).toEqual({ ...DEFAULT_PREFS, defaultWallpaper: "stars", wallpapers: { b: "none" } });
  // "a" lost its own choice and gets the default; "b" has "none", which keeps the default away.
  expect(["a", "b"].map((chat) => wallpaperIdFor(stored, chat))).toEqual(["stars", null]);

  reset();
  set({ defaultWallpaper: "sea" });
  expect(loadPrefs(database.db).defaultWallpaper).toBe("stars");
});
