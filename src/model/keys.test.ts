/*
 * Checks the size limits at their exact edge, and the marks that tell wiped and sealed contents
 * from others.
 */
import { expect, test } from "vitest";
import { exceedsContentLimit, isEncryptedContent, isWipedContent, WIPED_CONTENT } from "./keys";

test("a content is measured in UTF-8 bytes, a sealed one by its own bound", () => {
  // Each ñ is one UTF-16 unit but two bytes: 16,000 bytes and 11 of JSON leave room for 373
  // letters, so counting units would let too much through.
  const plain = { text: "ñ".repeat(8000) };
  plain.text += "a".repeat(16_384 - byteLength(plain));
  expect(exceedsContentLimit(plain)).toBe(false);
  expect(exceedsContentLimit({ text: `${plain.text}a` })).toBe(true);

  const sealed = { e2ee: 1, c: "" };
  sealed.c = "A".repeat(32_768 - byteLength(sealed));
  expect(exceedsContentLimit(sealed)).toBe(false);
  expect(exceedsContentLimit({ ...sealed, c: `${sealed.c}A` })).toBe(true);
});

test("only the exact marks make a content wiped or sealed", () => {
  expect(isWipedContent(WIPED_CONTENT)).toBe(true);
  expect(isEncryptedContent({ e2ee: 1 })).toBe(true);
  // Neither text nor a swapped type may pass for a mark, and null must not throw.
  for (const content of [
    null,
    undefined,
    "wiped",
    [],
    {},
    { wiped: "true", e2ee: "1" },
    { wiped: 1, e2ee: true },
  ]) {
    expect(isWipedContent(content)).toBe(false);
    expect(isEncryptedContent(content)).toBe(false);
  }
});

function byteLength(content: object) {
  return new TextEncoder().encode(JSON.stringify(content)).length;
}
