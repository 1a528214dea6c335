/*
 * Checks when the time fits beside a text's end: a right-to-left start of the text or its last
 * line rules it out, as does a closing code fence.
 */
import { expect, test } from "vitest";
import type { Message } from "../db/messageQueries";
import { endsInWords } from "./messageText";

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
