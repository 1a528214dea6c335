/*
 * Sends presses on notification buttons through `handleNotificationResponse` and checks both the
 * outcome and the effects. The functions in `deps` write what they do into `done`, so comparing
 * that list also checks the order: an answer goes out, the chat is read, then the notification is
 * dismissed. The last two tests cover the kind of a missed call and the id of an answer, and need
 * no `deps`.
 */
import { beforeEach, expect, test } from "vitest";
import { UUID_RE } from "../model/ids";
import type { NotificationResponse } from "../platform/notificationContract";
import { replyId } from "./replyId";
import { handleNotificationResponse, missedCallOf, type ResponseDeps } from "./responses";

let done: string[];
let deps: ResponseDeps;

beforeEach(() => {
  done = [];
  // New for each test, but shared by the calls within one, which is how a repeated response can be
  // noticed.
  const handled = new Set<string>();
  deps = {
    engine: null,
    signIn: async () => ({ userId: "ben", deviceId: "phone", token: "token" }),
    post: async (path) => void done.push(path),
    send: async ({ text, isToSealed }) => void done.push(`${isToSealed ? "sealed" : "sent"}: ${text}`),
    dismiss: async () => void done.push("dismissed"),
    handled: { has: (key) => handled.has(key), add: (key) => handled.add(key) },
    notifyFailed: async (_chat, _to, text) => void done.push(`told that “${text}” failed`),
  };
});

let presses = 0;

/** A button of a notification that the app has made from an envelope. */
function press(
  actionIdentifier: "reply" | "read",
  userText?: string,
  data: object = {},
): NotificationResponse {
  // `data` comes last and can replace any of the defaults. JSON drops a key that is undefined, so
  // `lines: undefined` makes a push without lines, while the empty list still counts as sealed.
  const dataString = JSON.stringify({ to: "ben", conversationId: "chat", seq: 3, lines: [], ...data });
  // The counter gives each press an identifier of its own, so no case is taken for a repeat of
  // another.
  const request = { identifier: `sealed-${++presses}`, content: { dataString } };
  return { actionIdentifier, userText, notification: { request } };
}

/**
 * `done` is looked up when `markRead` is called, so the entry lands in the list of the running
 * test.
 */
const engine = (state: "synced" | "connecting") => ({
  state,
  markRead: () => done.push("read by the engine"),
});
/**
 * The notification goes first and the notice with the person's text comes after it, so the words
 * aren't lost.
 */
const FAILED = ["dismissed", "told that “Yes” failed"];

// The function in each row gives the dependencies that differ from `deps`, and runs inside the
// test, after `beforeEach`. The last two columns are the outcome and the full list of effects,
// which is empty where nothing may happen.
test.each<
  [what: string, response: NotificationResponse, change: () => Partial<ResponseDeps>, string, string[]]
>([
  [
    "an answer to a sealed message goes out sealed and reads the chat",
    press("reply", " Yes "),
    () => ({}),
    "replied",
    ["sealed: Yes", "/conversations/chat/read", "dismissed"],
  ],
  [
    "a chat that was never sealed gets it as it is",
    press("reply", "Yes", { lines: undefined }),
    () => ({}),
    "replied",
    ["sent: Yes", "/conversations/chat/read", "dismissed"],
  ],
  [
    "what may not go is given back",
    press("reply", "Yes"),
    () => ({ send: () => Promise.reject(new Error("Closed")) }),
    "failed",
    FAILED,
  ],
  [
    "nothing goes out from another account",
    press("reply", "Yes", { to: "ana" }),
    () => ({}),
    "failed",
    FAILED,
  ],
  ["nor after a sign-out", press("reply", "Yes"), () => ({ signIn: async () => null }), "failed", FAILED],
  [
    "a running engine reads the chat",
    press("reply", "Yes"),
    () => ({ engine: engine("synced") }),
    "replied",
    ["sealed: Yes", "read by the engine", "dismissed"],
  ],
  [
    "one that still connects does not",
    press("read"),
    () => ({ engine: engine("connecting") }),
    "read",
    ["/conversations/chat/read", "dismissed"],
  ],
  ["spaces are no answer", press("reply", "  "), () => ({}), "ignored", []],
  [
    "without a number nothing can be marked as read",
    press("read", "", { seq: null }),
    () => ({}),
    "ignored",
    [],
  ],
])("%s", async (_what, response, change, outcome, expected) => {
  expect(await handleNotificationResponse(response, { ...deps, ...change() })).toBe(outcome);
  expect(done).toEqual(expected);
});

test("an answer goes out once, though background task and app both get it, and a later start again", async () => {
  const response = press("reply", "Yes");
  // Both calls start before either has ended, so the second has to be turned away while the first
  // is still at work. The call after them comes when both are done.
  const outcomes = [1, 2].map(() => handleNotificationResponse(response, deps));
  expect(await Promise.all(outcomes)).toEqual(["replied", "ignored"]);
  expect(await handleNotificationResponse(response, deps)).toBe("ignored");
});

test("a mark that failed can be tried again", async () => {
  const response = press("read");
  const post = async () => Promise.reject(new Error("No network"));
  // The copy of `deps` shares its `handled` with the original, so the second try sees whatever the
  // failed one left there.
  expect(await handleNotificationResponse(response, { ...deps, post })).toBe("failed");
  expect(await handleNotificationResponse(response, deps)).toBe("read");
});

// In the second row text and data disagree: the push says video, the person has read voice, and
// voice wins.
test.each([
  ["Missed video call", "video", "video"],
  ["Missed voice call", "video", "voice"],
  ["Missed voice call", "voice", "voice"],
])("who has read “%s” calls back so, whatever else a push says", (body, pushed, kind) => {
  const content = { body, data: { conversationId: "chat", kind: pushed } };
  const notification = { request: { identifier: "missed", content } };
  expect(missedCallOf({ actionIdentifier: "call-back", notification })).toEqual({
    conversationId: "chat",
    kind,
  });
});

test("the id of an answer follows from device and notification alone", () => {
  const id = replyId("phone", "sealed-1:reply");
  expect(id).toMatch(UUID_RE);
  // In a UUID the character after the first 14 is the version, here 8. Four further on, past three
  // digits and a hyphen, stands the variant: 8, 9, a or b.
  expect(id).toMatch(/^.{14}8.{4}[89ab]/);
  expect(replyId("phone", "sealed-1:reply")).toBe(id);
  // Without a device id there is still an id, but not the one that "phone" gets.
  expect(replyId(null, "sealed-1:reply")).not.toBe(id);
});
