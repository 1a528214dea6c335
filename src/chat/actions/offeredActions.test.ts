/*
 * Pins down the exact list of actions, order included, for typical messages and chats. A table of
 * cases changes a default message and compares the joined names, and two further tests probe the
 * last moment at which a text or a poll may be edited.
 */
import { expect, test } from "vitest";
import { contactContent } from "../../bubbles/sharedContact";
import type { Message } from "../../db/messageQueries";
import { ANA } from "../../db/testing/rows";
import { LIMITS } from "../../model/limits";
import { offeredActions } from "./offeredActions";

const SENT_AT = 1_000_000;
/**
 * The chats differ from this one in a single respect each, so a differing result can be traced to
 * it.
 */
const GROUP = { isGroup: true, isReadOnly: false, rights: { admin: false, pinMessages: true } };
const DIRECT = { ...GROUP, isGroup: false };
const LEFT = { ...GROUP, isReadOnly: true };
const ADMIN = { ...GROUP, rights: { admin: true, pinMessages: true } };
const mine = { senderId: "me" };
/**
 * Not yet taken by the service: no `seq`, so it can't be pinned, and no "sent" status, so edit,
 * forward and remind are missing too.
 */
const unsent = { ...mine, status: "pending", seq: null };

// Each row holds a name, the changes to the default message, the chat and the expected actions in
// sheet order. The lists contain "remind" but never "translate", so they hold only where reminders
// can be scheduled and translation is not available.
test.each([
  ["their text", {}, GROUP, "reply copy select pin star remind forward hide report"],
  ["their text, for an admin", {}, ADMIN, "reply copy select pin star remind forward delete hide report"],
  ["their text after I left", {}, LEFT, "copy select star remind forward hide report"],
  ["my text", mine, GROUP, "reply copy select edit info pin star remind forward delete hide"],
  ["my text in a direct chat", mine, DIRECT, "reply copy select edit pin star remind forward delete hide"],
  ["my text on the way", unsent, DIRECT, "reply copy select star delete hide"],
  ["my text without its key", { ...mine, undecryptable: true }, GROUP, "select info pin star delete hide"],
  [
    "a contact I shared",
    { ...mine, content: contactContent({ id: ANA, username: "ana", displayName: "Ana" }) },
    DIRECT,
    "reply copy select pin star remind forward delete hide",
  ],
  [
    "one of the app's stickers",
    sticker("tolvex"),
    LEFT,
    "favoriteSticker select star remind forward hide report",
  ],
  ["a sticker of their own", sticker("photo"), LEFT, "saveSticker select star remind forward hide report"],
  [
    "a sticker without its key",
    { ...sticker("photo"), undecryptable: true },
    LEFT,
    "select star hide report",
  ],
  [
    "a voice message with its words",
    { kind: "audio", transcript: "Hi" },
    LEFT,
    "copyTranscript select star remind forward hide report",
  ],
  ["my poll", poll({}), GROUP, "reply select editPoll endPoll info pin star remind forward delete hide"],
  ["my poll after I left", poll({}), LEFT, "select info star remind forward hide"],
  [
    "my poll that has ended",
    poll({ closesAt: new Date(SENT_AT).toISOString() }),
    DIRECT,
    "reply select pin star remind forward delete hide",
  ],
  ["my broken poll", poll({ options: [] }), DIRECT, "reply select pin star remind forward delete hide"],
  ["their view-once photo", { kind: "viewonce" }, GROUP, "reply select pin hide report"],
  ["a text that disappears", { expiresAt: 1 }, LEFT, "copy select star forward hide report"],
  ["a deleted message", { ...mine, deletedAt: 1 }, GROUP, "hide"],
])("%s", (_, changes, chat, actions) => {
  expect(offered(changes, chat).join(" ")).toBe(actions);
});

test("A text can be edited for a day", () => {
  // The end of this window is exclusive: one millisecond before it is the last that counts.
  const lastMoment = SENT_AT + LIMITS.EDIT_WINDOW_MS - 1;
  expect(offered(mine, GROUP, lastMoment)).toContain("edit");
  expect(offered(mine, GROUP, lastMoment + 1)).not.toContain("edit");
});

test("The question of a poll can be edited for a quarter of an hour, and the poll ended at any time", () => {
  // Here the end itself still counts, unlike for texts, hence no minus one.
  const lastMoment = SENT_AT + LIMITS.POLL_EDIT_WINDOW_MS;
  // Keeps just "editPoll" and "endPoll", so other actions can change without touching this test.
  const offeredAt = (now: number) =>
    offered(poll({}), DIRECT, now).filter((action) => action.endsWith("Poll"));
  expect([offeredAt(lastMoment), offeredAt(lastMoment + 1)]).toEqual([["editPoll", "endPoll"], ["endPoll"]]);
});

/**
 * A valid open poll of one's own. `changes` are spread last: a `closesAt` equal to the default
 * `now` makes it ended, and empty `options` make it fail to parse, after which it can be neither
 * edited nor ended.
 */
function poll(changes: object) {
  const options = ["a", "b"].map((id) => ({ id, text: id }));
  return {
    ...mine,
    kind: "poll",
    content: { type: "poll", question: "?", options, multiple: false, ...changes },
  };
}

/**
 * The pack decides the action: the app's own can be made a favourite, while another with a picture
 * attached can be saved.
 */
function sticker(pack: string) {
  const attachments = [{ blobId: "blob", mime: "image/png" }];
  return { kind: "sticker", content: { pack, sticker: "hi", attachments } };
}

/**
 * Starts from a text by somebody else that the service has. `clientTs` is 0 and far from
 * `serverTs`, so the edit tests would fail if the windows ran from the sender's clock. The cast is
 * needed because only some of the message's fields are filled in.
 */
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
