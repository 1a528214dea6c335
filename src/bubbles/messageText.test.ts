import { expect, test } from "vitest";
import type { Message } from "../db/messageQueries";
import { endsInWords, fewEmojiOf } from "./messageText";

test.each([
  ["❤️", "❤️"],
  [" 👍🏽 👩‍👩‍👧 🇪🇸 ", "👍🏽 👩‍👩‍👧 🇪🇸"],
  ["🔥🔥🔥🔥", null],
  ["ok 👍", null],
  ["12", null],
  ["", null],
])("%j is drawn large as %j", (text, large) => {
  expect(fewEmojiOf(textMessage(text))).toBe(large);
});

test.each([
  ["Hello שלום", true],
  ["1. שלום Ana", false],
  ["Hello\nمرحبا", false],
  ["```\ncode\n```", false],
])("beside the end of %j there is room for the time: %s", (text, hasRoom) => {
  expect(endsInWords(textMessage(text))).toBe(hasRoom);
});

function textMessage(text: string): Message {
  const message = { kind: "text", content: { text }, deletedAt: null, undecryptable: false };
  return message as unknown as Message;
}
