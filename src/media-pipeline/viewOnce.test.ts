/*
 * Pins the words a view-once message is shown with, and what is left of its content once it is
 * cleared, without a database. Each row of the table lays its changes over one base state: a sent
 * message of mine in a group, with three recipients and no opens.
 */
import { expect, test } from "vitest";
import {
  clearedViewOnce,
  isClearedViewOnce,
  type ViewOnceState,
  viewOnceFileOf,
  viewOnceLabel,
  viewOnceStatus,
} from "./viewOnce";

const photo = { blobId: "p", mime: "image/png", size: 1 };
const state: ViewOnceState = {
  messageId: "m",
  conversationId: "c",
  media: "image",
  mine: true,
  status: "sent",
  sentAt: 0,
  direct: false,
  recipients: 3,
  opens: [],
  openedByMe: false,
  expired: false,
  uploadId: null,
  file: null,
  deleted: false,
};
const opens = (count: number) => Array.from({ length: count }, () => ({ userId: "u", openedAt: 0 }));

// With three recipients, two opens read as a count and three as plain "Opened", while a direct
// chat needs just one. A failed status goes before expiry, and so does an own open of a received
// message.
test.each([
  [{ status: "pending" }, "Sending…"],
  [{ status: "failed", expired: true }, "Not sent"],
  [{}, "Sent"],
  [{ expired: true }, "Expired"],
  [{ opens: opens(2) }, "Opened by 2 of 3"],
  [{ opens: opens(3) }, "Opened"],
  [{ opens: opens(1), direct: true }, "Opened"],
  [{ mine: false, file: photo }, null],
  [{ mine: false, expired: true }, "Expired"],
  [{ mine: false, expired: true, openedByMe: true }, "Opened"],
] as [Partial<ViewOnceState>, string | null][])("view once %j reads %s", (changes, text) => {
  expect(viewOnceStatus({ ...state, ...changes })).toBe(text);
});

test("nothing leads from a cleared message to its media", () => {
  const content = { type: "viewonce", media: "video", attachments: [{ ...photo, key: "k", nonce: "n" }] };
  expect(viewOnceFileOf(content)?.blobId).toBe("p");
  expect(clearedViewOnce(content)).toEqual({ type: "viewonce", media: "video", cleared: true });
  expect([isClearedViewOnce(content), isClearedViewOnce(clearedViewOnce({}))]).toEqual([false, true]);
  expect(viewOnceLabel({ ...state, media: "video" })).toBe("View-once video, sent");
});
