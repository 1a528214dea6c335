/*
 * Checks that a typed address loses only outer blanks and closing slashes, keeps its capitals, and
 * is refused with a query, fragment, inner blank or other scheme.
 */
import { expect, test } from "vitest";
import { normalizeApiUrl } from "./serverAddress";

test.each([
  ["  https://Chat.example:8443/team// ", "https://Chat.example:8443/team"],
  ["HTTP://10.0.0.2:4800", "HTTP://10.0.0.2:4800"],
  ["https://", null],
  ["chat.example", null],
  ["ftp://chat.example", null],
  ["https://chat.example/?a=1", null],
  ["https://chat.example/#a", null],
  ["https://chat .example", null],
])("reads the typed address %j", (typed, address) => {
  expect(normalizeApiUrl(typed)).toBe(address);
});
