/*
 * Pins down the wording of `chatPreview`: who is named before the text, and which chats and
 * messages go without a name.
 */
import { expect, test } from "vitest";
import type { ConversationSummary } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { chatPreview } from "./chatPreview";

const people = new Map([["ben", { displayName: "Ben Ode" } as User]]);

test.each([
  ["group", { senderId: "ben" }, "Ben Ode: Hi"],
  ["group", { senderId: "me" }, "You: Hi"],
  ["group", { senderId: "somebody" }, "Hi"],
  ["group", { senderId: "ben", deletedAt: 1 }, "Ben Ode: Message deleted"],
  ["group", { senderId: "ben", kind: "system", content: { type: "system", event: "new" } }, ""],
  ["direct", { senderId: "me" }, "Hi"],
  ["direct", null, "No messages yet"],
])("in a %s chat, %j reads %j", (kind, message, preview) => {
  // The row's fields come last and replace the default text message, which is how the system case
  // brings its own kind and content. Null stays null and stands for a chat without messages.
  const lastMessage = message && { kind: "text", content: { type: "text", text: "Hi" }, ...message };
  const chat = { conversation: { kind }, lastMessage } as ConversationSummary;
  expect(chatPreview(chat, people, "me")).toBe(preview);
});
