/*
 * Checks the list of calls, the key that tells of new ones and the count of missed ones against
 * the same rows in a database in memory. The calls carry small numbers as times, so the expected
 * order, keys and counts can be read off them.
 */
import { expect, test } from "vitest";
import { listCallHistory, recentCallsKey } from "./callQueries";
import { chatTitles } from "./conversationQueries";
import { callsSeenAt, markCallsSeen, missedCallBadge, missedCallsSince } from "./missedCalls";
import { openDatabase } from "./openDatabase";
import { ANA, addChat, addMember, addMessage, BEN, ME } from "./testing/rows";

test("without a call, the time of the look is kept", () => {
  const { db } = openDatabase(":memory:");
  expect(recentCallsKey(db, 0)).toBe("0:0");
  markCallsSeen(db, 5);
  expect(callsSeenAt(db)).toBe(5);
});

test("calls are listed, and the missed ones counted until they are seen", () => {
  const { db } = openDatabase(":memory:");
  // Both spreads come last, so a test names just what differs from an answered voice call with Ana
  // and me.
  const add = (id: string, at: number, content: object, message: Parameters<typeof addMessage>[3] = {}) =>
    addMessage(db, id, at, {
      kind: "call",
      content: {
        ...{ type: "call", callId: ANA, kind: "voice", startedBy: ANA, startedAt: "", endedAt: "" },
        ...{ durationMs: 1000, participants: [ANA, ME], missed: false, ...content },
      },
      ...message,
    });

  addChat(db, "chat", { kind: "group", name: "Friends", left: true });
  for (const userId of [ME, ANA]) addMember(db, "chat", userId);
  addMember(db, "chat", BEN, { leftAt: 1 });
  add("seen", 4, { missed: true });
  add("answered", 10, {});
  add("missed", 11, { missed: true });
  add("answered by others", 12, { participants: [ANA, BEN] });
  add("mine", 13, { missed: true }, { senderId: ME });
  add("in a chat that is gone", 14, { missed: true }, { conversationId: "gone" });
  add("hidden", 15, { missed: true }, { hiddenLocally: true });

  const history = listCallHistory(db);
  // Newest first, from 13 down to 4. The call at 14 has no chat row to join, and the one at 15 is
  // hidden.
  expect(history.map(({ id }) => id)).toEqual(["mine", "answered by others", "missed", "answered", "seen"]);
  // Ben has left the chat, so he is not among the members.
  expect(listCallHistory(db, 1)).toMatchObject([
    {
      ...{ at: 13, content: { missed: true }, conversationKind: "group", conversationName: "Friends" },
      ...{ left: true, memberIds: [ME, ANA] },
    },
  ]);
  // The calls at 11, 12 and 13 are later than 10, which makes three, the latest at 13.
  expect(recentCallsKey(db, 10)).toBe("3:13");
  expect(missedCallsSince(db, ME, 10)).toBe(2);
  // Calls from before the first look at the list are no news.
  expect([callsSeenAt(db), missedCallBadge(db, ME)]).toEqual([null, 0]);

  markCallsSeen(db);
  // The look is dated 15, the time of the hidden call, although the list never showed it. The call
  // at 16 is later and counts.
  expect([callsSeenAt(db), missedCallBadge(db, ME)]).toEqual([15, 0]);
  add("missed again", 16, { missed: true });
  expect(missedCallBadge(db, ME)).toBe(1);
});

test("chats can be named before and after the calls were listed", () => {
  const { db } = openDatabase(":memory:");
  addChat(db, "chat");
  for (const userId of [ME, ANA]) addMember(db, "chat", userId);
  const titles = () => chatTitles(db, ["chat"], new Map([[ANA, { displayName: "Ana" }]]), ME).get("chat");
  expect(titles()).toBe("Ana");
  listCallHistory(db);
  // The same database is asked again, so anything that listing the calls changed for the titles
  // would show here.
  expect(titles()).toBe("Ana");
});
