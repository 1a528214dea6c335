/*
 * Feeds the sticker rules lists and messages that mix good entries with bad ones, and checks that
 * the good ones survive in their order. Lists of built-in ids lose strangers and repeats before
 * the cut to length, so junk takes up no places. Imported stickers are judged record by record.
 */
import { expect, test } from "vitest";
import {
  goneStickersFrom,
  myStickersFrom,
  stickerIdOf,
  stickerIdsFrom,
  toggledFavorite,
  withRecentSticker,
} from "./stickerValues";

test("sticker lists hold distinct built-in ids", () => {
  const stored = ["hi", "x", "hi", "lol", 3, "love", "clap", "party", "cool", "kiss", "coffee", "sad"];
  const recent = ["hi", "lol", "love", "clap", "party", "cool", "kiss", "coffee"];
  // Nine different ids remain once "x", 3 and the second "hi" are out; the limit of 8 then drops
  // "sad".
  expect(stickerIdsFrom(stored, 8)).toEqual(recent);
  expect(withRecentSticker(recent, "love")).toEqual([
    "love",
    "hi",
    "lol",
    "clap",
    "party",
    "cool",
    "kiss",
    "coffee",
  ]);
  expect(withRecentSticker(recent, "sad")).toEqual(["sad", ...recent.slice(0, 7)]);
  // Taking a favorite away removes each copy of it. An unknown id is filtered out again while
  // being added.
  expect([toggledFavorite(["hi", "lol", "hi"], "hi"), toggledFavorite(["hi"], "x")]).toEqual([
    ["lol"],
    ["hi"],
  ]);
});

test("only a readable built-in sticker has an id", () => {
  const message = { kind: "sticker", content: { pack: "tolvex", sticker: "hi" } };
  const others = [
    { ...message, undecryptable: true },
    { ...message, content: { pack: "photo", sticker: "hi" } },
  ];
  expect([message, ...others].map(stickerIdOf)).toEqual(["hi", null, null]);
});

test("one damaged sticker does not cost the others", () => {
  const sticker = (id: string, changes = {}) => ({ id, file: `${id}.png`, width: 1, height: 1, ...changes });
  const damaged = [
    { file: "../a.png" },
    { file: "a.PNG" },
    { backup: { blob: "b", key: "", nonce: "n" } },
    { emoji: Array(9).fill("a") },
  ];
  const stored = [
    sticker("a"),
    ...damaged.map((changes, index) => sticker(`d${index}`, changes)),
    sticker("a", { width: 2 }),
    sticker("b"),
  ];
  // The second "a" is well formed, but the first record of an id wins.
  expect(myStickersFrom(stored)).toEqual([sticker("a"), sticker("b")]);
  expect(myStickersFrom(Array.from({ length: 600 }, (_, index) => sticker(`s${index}`)))).toHaveLength(500);
  expect(goneStickersFrom([{ id: "a", blob: "" }, { id: "a", blob: "b" }, null])).toEqual([
    { id: "a", blob: "b" },
  ]);
});
