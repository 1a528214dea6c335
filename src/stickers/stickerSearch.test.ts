/*
 * Checks which stickers a typed text finds, by name, by topic and by emoji, and which texts count
 * as no search at all.
 */
import { expect, test } from "vitest";
import { stickerMatches, stickerQuery } from "./stickerSearch";

const STICKERS = {
  lol: { emoji: ["😂"], names: ["LOL", "lol"] },
  love: { emoji: ["😍"], names: ["Encanta", "love"] },
  thumbs: { emoji: ["👍"], names: ["Pulgar arriba", "thumbs up"] },
  cafe: { emoji: ["☕"], names: ["Café", "coffee"] },
  own: { emoji: ["❤️‍🔥"] },
  cat: { emoji: ["😹"] },
  silent: {},
};

// "lo" begins both "love" and "lol", so the emoji of both topics apply: that adds `own` by its
// heart and `cat` by its laughing face, though neither has a name.
test.each([
  ["jaja", ["lol", "cat"]],
  [" Corazón ", ["love", "own"]],
  ["corazon", ["love", "own"]],
  ["thumbs up", ["thumbs"]],
  ["café", ["cafe"]],
  ["love coffee", ["love", "cafe", "own"]],
  ["lo", ["lol", "love", "own", "cat"]],
  ["pulgar", ["thumbs"]],
  ["👍🏽", ["thumbs"]],
  ["❤️", ["own"]],
  ["❤️‍🔥", ["own"]],
  ["cat", ["cat"]],
  ["xyz", []],
])("finds by %j", (typed, found) => {
  const query = stickerQuery(typed);
  const matches = Object.entries(STICKERS).filter(([, sticker]) => stickerMatches(query!, sticker));
  expect(matches.map(([id]) => id)).toEqual(found);
});

test.each(["", "  ", "\u200D"])("looks for nothing with %j", (typed) => {
  expect(stickerQuery(typed)).toBeNull();
});
