/*
 * Gives the same stored values to openedContent and to the MomentContent schema and expects one
 * answer from both, so that the lighter check by hand stays in step with the schema.
 */
import { expect, test } from "vitest";
import { MomentContent } from "../crypto/momentContent";
import { openedContent } from "./openedContent";

const file = { key: "key", nonce: "nonce", mime: "image/jpeg" };
const words = { kind: "text", text: "Hi", background: "night" };

// One swimmer counts as two in a string's length: 100 of them make 200, and 101 make 202.
test.each([
  ["words", words],
  ["a photo", { kind: "photo", caption: "🏊".repeat(100), width: 3, height: 4, file }],
  ["no object", "text"],
  ["nothing", null],
  ["no kind", { text: "Hi" }],
  ["another kind", { ...words, kind: "video" }],
  ["too many words", { ...words, text: "a".repeat(201) }],
  ["too long a caption", { ...words, caption: "🏊".repeat(101) }],
  ["another background", { ...words, background: "toString" }],
  ["no width", { ...words, width: 0 }],
  ["half a point", { ...words, height: 1.5 }],
  ["half a file", { kind: "photo", file: { ...file, nonce: undefined } }],
  ["a file of an odd kind", { kind: "photo", file: { ...file, mime: "a".repeat(101) } }],
])("%s: as the schema has it", (_, stored) => {
  // A refused value has no data, and that has to come out as null.
  expect(openedContent(stored)).toEqual(MomentContent.safeParse(stored).data ?? null);
});
