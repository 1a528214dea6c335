import { expect, test } from "vitest";
import type { Message } from "../db/messageQueries";
import { fewEmojiOf } from "./messageText";

test.each([
  ["❤️", "❤️"],
  [" 👍🏽 👩‍👩‍👧 🇪🇸 ", "👍🏽 👩‍👩‍👧 🇪🇸"],
  ["🔥🔥🔥🔥", null],
  ["ok 👍", null],
  ["12", null],
  ["", null],
])("%j is drawn large as %j", (text, large) => {
  const message = { kind: "text", content: { text }, deletedAt: null, undecryptable: false };
  expect(fewEmojiOf(message as unknown as Message)).toBe(large);
});
