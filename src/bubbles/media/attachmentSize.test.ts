/*
 * Checks attachmentSize against 240 points: 4:3 without a known size, scaling down or up to fit,
 * and the minimums, which turn a strip's 107 into 120.
 */
import { expect, test } from "vitest";
import { attachmentSize } from "./attachmentSize";

test.each([
  ["no known size", {}, 240, 180],
  ["a wide photo", { width: 1920, height: 1080 }, 240, 135],
  ["a tall one", { width: 1080, height: 1920 }, 180, 320],
  ["a strip", { width: 1000, height: 3000 }, 120, 320],
  ["a panorama", { width: 4000, height: 1000 }, 240, 90],
  ["a small picture", { width: 100, height: 100 }, 240, 240],
])("%s has its place before it comes", (_name, file, width, height) => {
  expect(attachmentSize(file, 240)).toEqual({ width, height });
});
