/*
 * Checks which chats two people share, on a fresh in-memory database for each test. `meet` builds
 * a chat with a member row for each of the two, and its last two arguments vary those rows, for
 * instance with a `leftAt`.
 */
import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "./handle";
import { openDatabase } from "./openDatabase";
import { directChatWith, groupsInCommon } from "./sharedChats";
import { ANA, addChat, addMember, BEN, ME } from "./testing/rows";

let db: AppDatabase;

beforeEach(() => {
  db = openDatabase(":memory:").db;
});

function meet(id: string, chat: Parameters<typeof addChat>[2], mine = {}, theirs = {}) {
  addChat(db, id, chat);
  addMember(db, id, ME, mine);
  addMember(db, id, ANA, theirs);
}

test("the direct chat is the one that I am still in, whoever else has left it", () => {
  meet("left", { left: true });
  meet("ended", {}, { leftAt: 5 });
  meet("group", { kind: "group" });
  expect(directChatWith(db, ME, ANA)).toBeNull();
  // Only the other person's row has a `leftAt` here, which doesn't rule out a direct chat.
  meet("chat", {}, {}, { leftAt: 5 });
  expect(directChatWith(db, ME, ANA)?.id).toBe("chat");
  expect(directChatWith(db, ME, BEN)).toBeNull();

  expect(directChatWith(db, ME, ME)).toBeNull();
  addChat(db, "notes", { noteToSelf: true });
  addMember(db, "notes", ME);
  expect(directChatWith(db, ME, ME)?.id).toBe("notes");
});

test("groups in common are those that both are in, by name", () => {
  meet("Climbing", { kind: "group", name: "Climbing" });
  meet("book club", { kind: "group", name: "book club", channel: true });
  meet("unnamed", { kind: "group", name: null });
  meet("they left", { kind: "group", name: "A" }, {}, { leftAt: 5 });
  meet("I left", { kind: "group", name: "B", left: true }, { leftAt: 5 });
  meet("direct", {});
  // A missing name sorts as an empty one, so first. `localeCompare` puts "book club" before
  // "Climbing", where plain code unit order would put the capital first.
  expect(groupsInCommon(db, ME, ANA).map(({ id }) => id)).toEqual(["unnamed", "book club", "Climbing"]);
});
