/*
 * Checks in a database in memory which chats groupsToAdd offers, and in what order. Each chat that
 * must not appear misses a condition that its name tells.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { addChat, addMember, ME } from "../db/testing/rows";
import { groupsToAdd } from "./groupsToAdd";

test("only groups that I run and that are free can join a community", () => {
  const { db } = openDatabase(":memory:");
  const chats = {
    club: { community: true },
    "another community": { community: true },
    "in a community": { communityId: "another community" },
    "left group": { left: true },
    "friend's group": {},
    "direct chat": { kind: "direct" },
    "quiet group": { lastMessageAt: 1 },
    channel: { channel: true, lastMessageAt: 2 },
  } as const;
  for (const [id, chat] of Object.entries(chats)) {
    // The spread comes last, so "direct chat" replaces the kind that the others get.
    addChat(db, id, { kind: "group", ...chat });
    addMember(db, id, ME, { role: id === "friend's group" ? "member" : "admin" });
  }
  // The channel leads because its last message is newer, 2 against 1, although it was added last.
  expect(groupsToAdd(db, "club", ME).map(({ id }) => id)).toEqual(["channel", "quiet group"]);
});
