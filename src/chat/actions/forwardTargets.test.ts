/*
 * Checks both which chats are offered and their order, using an in-memory database with one chat
 * per case.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../../db/openDatabase";
import { ANA, addChat, addMember, BEN, ME } from "../../db/testing/rows";
import { forwardTargets } from "./forwardTargets";

test("offers only chats that take a message from this person, notes first", () => {
  const { db } = openDatabase(":memory:");
  const chats = {
    notes: { noteToSelf: true },
    ana: {},
    ben: {},
    group: { kind: "group" },
    channel: { kind: "group", postMessages: "admins" },
    "own channel": { kind: "group", postMessages: "admins" },
  } as const;
  // Ben is blocked and sits both in a direct chat and in the group: only the direct one may drop
  // out.
  const others: Record<string, string> = { ana: ANA, ben: BEN, group: BEN };
  for (const [index, [id, chat]] of Object.entries(chats).entries()) {
    // Later entries get a newer last message, so "own channel" (105) comes before "group" (103)
    // and "ana" (101), while "notes" leads despite being oldest (100).
    addChat(db, id, { ...chat, lastMessageAt: 100 + index });
    addMember(db, id, ME, { role: id === "own channel" ? "owner" : "member" });
    if (others[id]) addMember(db, id, others[id]);
  }
  const usersById = new Map([
    [ANA, { blocked: false, deleted: false }],
    [BEN, { blocked: true, deleted: false }],
  ]);
  const offered = forwardTargets(db, ME, usersById).map(({ conversation }) => conversation.id);
  expect(offered).toEqual(["notes", "own channel", "group", "ana"]);
});
