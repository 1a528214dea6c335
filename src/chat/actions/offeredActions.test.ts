import { expect, test } from "vitest";
import type { Message } from "../../db/messageQueries";
import { LIMITS } from "../../model/limits";
import { offeredActions } from "./offeredActions";

const SENT_AT = 1_000_000;
const GROUP = { isGroup: true, isReadOnly: false, rights: { admin: false, pinMessages: true } };
const DIRECT = { ...GROUP, isGroup: false };
const LEFT = { ...GROUP, isReadOnly: true };
const ADMIN = { ...GROUP, rights: { admin: true, pinMessages: true } };
const mine = { senderId: "me" };
const unsent = { ...mine, status: "pending", seq: null };

test.each([
  ["their text", {}, GROUP, "reply copy select pin star forward hide report"],
  ["their text, for an admin", {}, ADMIN, "reply copy select pin star forward delete hide report"],
  ["their text after I left", {}, LEFT, "copy select star forward hide report"],
  ["my text", mine, GROUP, "reply copy select edit info pin star forward delete hide"],
  ["my text in a direct chat", mine, DIRECT, "reply copy select edit pin star forward delete hide"],
  ["my text on the way", unsent, DIRECT, "reply copy select star delete hide"],
  ["my text without its key", { ...mine, undecryptable: true }, GROUP, "select info pin star delete hide"],
  [
    "a contact I shared",
    { ...mine, content: { contact: {} } },
    DIRECT,
    "reply copy select pin star forward delete hide",
  ],
  ["their view-once photo", { kind: "viewonce" }, GROUP, "reply select pin hide report"],
  ["a deleted message", { ...mine, deletedAt: 1 }, GROUP, "hide"],
])("%s", (_, changes, chat, actions) => {
  expect(offered(changes, chat).join(" ")).toBe(actions);
});

test("A text can be edited for a day", () => {
  const lastMoment = SENT_AT + LIMITS.EDIT_WINDOW_MS - 1;
  expect(offered(mine, GROUP, lastMoment)).toContain("edit");
  expect(offered(mine, GROUP, lastMoment + 1)).not.toContain("edit");
});

function offered(changes: object, chat: typeof GROUP, now = SENT_AT) {
  const text = {
    kind: "text",
    content: { text: "Hi" },
    senderId: "ana",
    seq: 5,
    status: "sent",
    clientTs: 0,
  };
  const open = { serverTs: SENT_AT, deletedAt: null, undecryptable: false, starredAt: null };
  const message = { ...text, ...open, ...changes } as Partial<Message> as Message;
  return offeredActions({ message, pinned: false }, chat, "me", now);
}
