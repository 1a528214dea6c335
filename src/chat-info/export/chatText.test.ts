/*
 * Checks the words of an exported chat and the names of its files. Messages are built from a
 * default row, so that each case states only what differs from it, and are compared as whole
 * lines, stamp included. The names are tested with input that a file system could misread: paths,
 * control characters, cut emoji and names with nothing usable in them.
 */
import { expect, test } from "vitest";
import type { Message } from "../../db/messageQueries";
import { ANA, BEN, ME } from "../../db/testing/rows";
import { chatHeading, messageLine } from "./chatText";
import { exportBaseName, exportFileName } from "./exportNames";

/**
 * Months count from 0, so 2 is March. The parts are local time, which keeps the expected "09:05
 * PM" the same in any time zone.
 */
const AT = new Date(2025, 2, 14, 21, 5).getTime();
/**
 * ME and BEN have no entry: the first becomes "You" by the id, the second "Someone".
 */
const readers = { meId: ME, usersById: new Map([[ANA, { displayName: "Ana Müller" }]]) };

function line(message: Partial<Message>, media?: Parameters<typeof messageLine>[2]) {
  // `clientTs` is far from `serverTs`, so a line that took the wrong one would show another date.
  const row = { senderId: ANA, kind: "text", content: {}, clientTs: 1, serverTs: AT, editedAt: null };
  return messageLine({ ...row, deletedAt: null, ...message } as Message, readers, media);
}

test("the heading says what is in the file, and what is not", () => {
  expect(chatHeading("Ana", 7, false, AT).split("\n")).toEqual([
    "Chat with Ana, from Tolvex",
    "Exported 03/14/2025, 09:05 PM. Tolvex keeps chats end-to-end encrypted; this file is not, so keep it safe.",
    "",
    "",
  ]);
  expect(chatHeading("Ana", 7, true, AT)).toContain("\nOnly the newest 7 messages are in it.\n\n");
});

const text = (words: string) => ({ content: { type: "text", text: words } });
const photos = { kind: "image", content: { attachments: [1, 2, 3] } } as const;
// The deleted message is edited too, and must not get the mark. A text without readable words
// falls back to the preview, and the call has no sender before it.
test.each<[Partial<Message>, Parameters<typeof messageLine>[2], string]>([
  [text("*Grüße* 👋\nfrom the sea"), undefined, "Ana Müller: *Grüße* 👋\nfrom the sea"],
  [{ ...text("Hi"), senderId: ME, editedAt: 5 }, undefined, "You: Hi (edited)"],
  [{ ...text("Hi"), senderId: BEN, editedAt: 5, deletedAt: 6 }, undefined, "Someone: Message deleted"],
  [
    photos,
    { names: ["a.jpg", "b.jpg"], left: true },
    "Ana Müller: 📷 3 photos <a.jpg, b.jpg> <not included>",
  ],
  [{ kind: "viewonce", content: { media: "image" } }, undefined, "Ana Müller: 📸 View-once photo"],
  [{ content: { e2ee: 1 } }, undefined, "Ana Müller: Waiting for this message"],
  [
    { kind: "location", content: { lat: 52.5, lng: -13.25 } },
    undefined,
    "Ana Müller: 📍 Location https://www.google.com/maps?q=52.5,-13.25",
  ],
  [
    { kind: "call", content: { kind: "video", missed: true, startedBy: ANA } },
    undefined,
    "Missed video call",
  ],
  [{ kind: "system", content: { type: "system", event: "new" } }, undefined, ""],
])("a message of %j stands in the file as people read it", (message, media, expected) => {
  expect(line(message, media)).toBe(`03/14/2025, 09:05 PM - ${expected}\n`);
});

// The number is filled up to four digits, and only a "file" keeps its own name, with slashes and
// control characters as "_". "constructor" would find an inherited member if the kind or type were
// looked up carelessly in a plain object.
test.each([
  ["image", { mime: "image/jpeg", name: "../../etc/passwd" }, "IMG-0007.jpg"],
  ["file", { mime: "application/pdf", name: "../../etc/pass\u0000wd.pdf" }, "DOC-0007-.._.._etc_pass_wd.pdf"],
  ["file", { mime: "application/pdf" }, "DOC-0007.pdf"],
  ["file", { mime: "x/y", name: `👋${"a".repeat(75)}.pdf` }, `DOC-0007-${"a".repeat(75)}.pdf`],
  ["audio", { mime: "audio/ogg; codecs=opus" }, "AUD-0007.ogg"],
  ["audio", { mime: "x/y", name: "notes" }, "AUD-0007.bin"],
  ["video", { mime: "x/y", name: "clip.MOV" }, "VID-0007.MOV"],
  ["constructor", { mime: "constructor", name: "a." }, "FILE-0007.bin"],
])("a %s of %j gets a harmless name", (kind, file, expected) => {
  expect(exportFileName(kind, file, 7)).toBe(expected);
});

// The limit falls inside the emoji in the fourth case, which must go whole and not leave half a
// character; in the fifth it leaves a space at the end, which goes too.
test.each([
  ["Ana: and/or", "Ana_ and_or"],
  [" \t ", "_"],
  ["   ", "Chat"],
  [`${"a".repeat(59)}👋`, "a".repeat(59)],
  [`${"a".repeat(59)} b`, "a".repeat(59)],
])("the file of the chat %j is named after it", (title, expected) => {
  expect(exportBaseName(title)).toBe(`Tolvex chat - ${expected}`);
});
