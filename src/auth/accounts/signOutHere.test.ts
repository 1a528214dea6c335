import { expect, test } from "vitest";
import { db } from "../../db/connection";
import { openDatabase } from "../../db/openDatabase";
import { messages } from "../../db/schema/chats";
import { databaseName } from "../../foundation/accountSlots";
import { withUnsent, withUnsentIn } from "./signOutHere";

test("a sign-out names the messages that it would lose", () => {
  const written = { conversationId: "chat", senderId: "me", kind: "text", content: {}, clientTs: 1 } as const;
  db.insert(messages)
    .values([
      { ...written, id: "sent" },
      { ...written, id: "taken back", status: "pending", deletedAt: 2 },
      { ...written, id: "refused, and deleted here", status: "failed", hiddenLocally: true },
    ])
    .run();
  expect(withUnsent("Sign out?")).toBe("Sign out?");
  db.insert(messages)
    .values([
      { ...written, id: "on its way", status: "pending" },
      { ...written, id: "refused", status: "failed" },
    ])
    .run();
  expect(withUnsent("Sign out?")).toBe("2 messages haven't been sent yet and would be lost.\n\nSign out?");
});

test("so does the removal of another account", () => {
  expect(withUnsentIn("second", "Remove?")).toBe("Remove?");
  const { db, close } = openDatabase(databaseName("second"));
  const written = { conversationId: "chat", senderId: "me", kind: "text", content: {}, clientTs: 1 } as const;
  db.insert(messages)
    .values({ ...written, id: "left behind", status: "pending" })
    .run();
  close();
  expect(withUnsentIn("second", "Remove?")).toBe(
    "1 message hasn't been sent yet and would be lost.\n\nRemove?",
  );
});
