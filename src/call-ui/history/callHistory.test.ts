/*
 * Checks how a list of past calls turns into day headings and call items, and how one call is
 * judged and summed up from its content. The sample calls come from one helper, so each case names
 * only what differs from an answered group voice call of 45 seconds.
 */
import { expect, test } from "vitest";
import type { CallHistoryEntry } from "../../db/callQueries";
import type { CallContent } from "../../model/content";
import { historyItems } from "./callHistory";

const NOON = new Date(2027, 0, 2, 12).getTime();
const MINUTE = 60_000;

/**
 * The overrides are spread last, so they win over the defaults: `{ missed: true }` replaces
 * `missed: false` and leaves the length at 45 seconds.
 */
function past(id: string, at: number, content: Partial<CallContent> = {}): CallHistoryEntry {
  return {
    ...{ id, at, conversationId: "chat", conversationKind: "group", conversationName: "Friends" },
    ...{ avatarBlobId: null, left: false, memberIds: ["ana", "me"] },
    content: {
      ...{ type: "call", callId: id, kind: "voice", startedBy: "ana", startedAt: "", endedAt: "" },
      ...{ durationMs: 45_000, participants: ["ana", "me"], missed: false, ...content },
    },
  };
}

test("calls stand under their days", () => {
  // Eleven hours before noon is 01:00 on the same day, thirteen hours before is 23:00 on the day
  // before, so only the last call opens a new heading.
  const calls = [past("b", NOON), past("a", NOON - 11 * 60 * MINUTE), past("late", NOON - 13 * 60 * MINUTE)];
  const items = historyItems(calls, "me", NOON).map((item) =>
    item.type === "day" ? item.label : [item.key, item.isFirstOfDay],
  );
  expect(items).toEqual(["Today", ["b", true], ["a", false], "Yesterday", ["late", true]]);
});

test.each([
  ["answered", {}, false, "Voice call · 45 s"],
  ["unanswered", { missed: true, participants: ["ana"] }, true, "Missed voice call"],
  ["answered by others", { participants: ["ana", "ben"], kind: "video" }, true, "Missed video call"],
  [
    "my own, unanswered",
    { startedBy: "me", missed: true, participants: ["me"] },
    false,
    "Voice call · no answer",
  ],
  ["my own, to somebody busy", { startedBy: "me", missed: true, busy: ["ana"] }, false, "Voice call · busy"],
] as const)("a call that was %s", (_, content, isMissed, summary) => {
  // A single call still gets a day heading first, which is skipped here.
  const [, item] = historyItems([past("call", NOON, content as Partial<CallContent>)], "me");
  expect(item).toMatchObject({ call: { isMissed, summary } });
});
