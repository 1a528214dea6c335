/*
 * Pins down what is read from a file name, how it is made fit for storing and showing, and how
 * sizes are written.
 */
import { expect, test } from "vitest";
import { utf8ByteLength } from "../model/contentRules";
import { oneLine } from "../model/fileName";
import { extensionOf, formatBytes, mimeFromName, safeFileName } from "./fileNames";

test.each([
  [".bashrc", ""],
  ["archive.", ""],
  ["README", ""],
  ["a.tar.GZ", "gz"],
])("%j ends in %j", (name, extension) => {
  expect(extensionOf(name)).toBe(extension);
});

test("a name tells the type only where every phone agrees on it", () => {
  expect(["Report.DOCX", "photo.jpg", "constructor"].map(mimeFromName)).toEqual([
    "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
    "application/octet-stream",
    "application/octet-stream",
  ]);
});

// Both limits are tried: 120 UTF-16 units and 240 bytes. 78 of the three-byte letters plus ".pdf"
// make 238 bytes, while the emoji, two units each, stop at 58 because 116 units are left before
// the ending. An ending too long to fit is cut like the rest of the name.
test.each([
  ["a/b:c?.pdf", "a_b_c_.pdf"],
  ["../../databases/chats.db", "_.._databases_chats.db"],
  ["a\nb\0.txt", "a_b_.txt"],
  ["..hidden", "hidden"],
  ["  ", "file"],
  ["..", "file"],
  [`${"x".repeat(196)}.PDF`, `${"x".repeat(116)}.pdf`],
  [`a.${"x".repeat(198)}`, `a.${"x".repeat(118)}`],
  [`${"山".repeat(100)}.pdf`, `${"山".repeat(78)}.pdf`],
  [`${"😀".repeat(100)}.pdf`, `${"😀".repeat(58)}.pdf`],
])("%j is stored as %j", (name, stored) => {
  expect(safeFileName(name)).toBe(stored);
  expect(stored.length).toBeLessThanOrEqual(120);
  expect(utf8ByteLength(`${stored}.part`)).toBeLessThanOrEqual(255);
});

test.each([
  ["photo \u202egpj.exe", "photo gpj.exe"],
  ["first\r\nsecond.txt", "first second.txt"],
  ["תמונה.jpg", "תמונה.jpg"],
])("%j is shown as %j", (name, shown) => {
  expect(oneLine(name)).toBe(shown);
});

// Only values below 10 in MB or GB get a decimal. One byte under a megabyte rounds to 1024 KB, as
// the unit is chosen before rounding.
test.each([
  [0, "0 B"],
  [1023, "1023 B"],
  [1024, "1 KB"],
  [1536, "2 KB"],
  [1024 ** 2 - 1, "1024 KB"],
  [5.5 * 1024 ** 2, "5.5 MB"],
  [10 * 1024 ** 2, "10 MB"],
  [1024 ** 4, "1024 GB"],
])("%i bytes are %j", (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
});
