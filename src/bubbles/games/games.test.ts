/*
 * Checks the words for each result, the angle at which the wheel stops and the shortening of
 * labels.
 */
import { expect, test } from "vitest";
import type { User } from "../../db/peopleQueries";
import type { GameContent } from "../../model/content";
import { gameName, gameResultText } from "./gameWords";
import { restingAngle, shortLabel, slicePath } from "./wheelShape";

/**
 * "left" is deliberately absent from this map, so that it reads as "Someone" below.
 */
const users = new Map([["ana", { displayName: "Ana Ruiz" } as User]]);

test.each<[Omit<GameContent, "type">, outcome: number, words: string]>([
  [{ game: "dice" }, 5, "Rolled a 6"],
  [{ game: "coin" }, 1, "🪐 Tails"],
  [{ game: "wheel", options: ["🍕 Pizza", "Tacos"] }, 0, "🍕 Pizza"],
  [{ game: "wheel", options: ["🍕 Pizza", "Tacos"] }, 1, "🎉 Tacos"],
  [{ game: "whopays", options: ["me", "ana", "left"] }, 0, "You pay 💸"],
  [{ game: "whopays", options: ["me", "ana", "left"] }, 1, "Ana pays 💸"],
  [{ game: "whopays", options: ["me", "ana", "left"] }, 2, "Someone pays 💸"],
])("%o with outcome %i reads %s", (game, outcome, words) => {
  const nameOf = (userId: string) => gameName(userId, "me", users);
  expect(gameResultText({ type: "game", ...game }, outcome, "me", nameOf)).toBe(words);
});

test("the wheel stops with the middle of the segment that won under its pointer", () => {
  const count = 4;
  for (let index = 0; index < count; index++) {
    const outline = slicePath(index, 360 / count, 100, 90);
    // Picks the two outer corners of the segment, the points right before the arc and before the
    // closing Z, and measures them from the centre at 100. The pattern reads whole numbers only.
    const [start, end] = [...outline.matchAll(/(?:L|1 )(\d+) (\d+)(?=A|Z)/g)].map(([, x, y]) => [
      +x! - 100,
      +y! - 100,
    ]);
    const turned = (restingAngle(index, count, 3) * Math.PI) / 180;
    // The sum of both corners points along the middle of the segment. Two segments wouldn't do
    // here: their corners lie opposite each other and add up to zero.
    const middle = [start![0]! + end![0]!, start![1]! + end![1]!] as const;
    // After the turn, x has to be 0 and y negative, which is straight up because y grows downwards
    // in SVG.
    expect(middle[0] * Math.cos(turned) - middle[1] * Math.sin(turned)).toBeCloseTo(0);
    expect(middle[0] * Math.sin(turned) + middle[1] * Math.cos(turned)).toBeLessThan(0);
  }
});

test("a long label is cut, but never within an emoji", () => {
  expect(["Eleven char", "Twelve chars", "Burgers 🍔🍔🍔"].map(shortLabel)).toEqual([
    "Eleven char",
    "Twelve cha…",
    "Burgers 🍔…",
  ]);
  // The emoji takes up the tenth and eleventh code units, so a cut after ten would split it; it is
  // dropped whole.
  expect(shortLabel("My burger🍔 place")).toBe("My burger…");
});
