import { beforeEach, expect, test, vi } from "vitest";
import { persist } from "../auth/storedSignIn";
import { db } from "../db/connection";
import type { Message } from "../db/messageQueries";
import { conversations, messages, users } from "../db/schema/chats";
import { ANA, addChat, addMessage, BEN, ME } from "../db/testing/rows";
import { MAIN_SLOT } from "../foundation/accountSlots";
import type { Me } from "../model/account";
import type { ServerFrame } from "../model/serverFrames";
import { notificationPhone, notifications } from "../platform/notifications.node";
import { noticeOf } from "./pageNotices";

beforeEach(async () => {
  const user = { id: ME, pushPreviews: true } as Me;
  await persist({ token: "token", deviceId: "page", user }, MAIN_SLOT);
  notificationPhone.reset();
  for (const table of [messages, conversations, users]) db.delete(table).run();
  const ana = { id: ANA, username: "ana", displayName: "Ana", createdAt: 1, updatedAt: 1 };
  db.insert(users).values(ana).run();
});

let count = 0;
const FOR_ME = { content: { text: "@me", mentions: [{ userId: ME, name: "me" }] } };
const FOR_BEN = { content: { text: "@ben", mentions: [{ userId: BEN, name: "ben" }] } };

test.each<[string, "all" | "mentions" | "none", Partial<Message>, boolean]>([
  ["a message", "all", {}, true],
  ["my own, from another device", "all", { senderId: ME }, false],
  ["that somebody joined", "all", { kind: "system" }, false],
  ["a message in a muted chat", "none", FOR_ME, false],
  ["a message where only mentions count", "mentions", FOR_BEN, false],
  ["a mention there", "mentions", FOR_ME, true],
  ["an answer to me there", "mentions", { replyToId: "mine" }, true],
])("%s, in a chat at “%s”", async (_what, notifyLevel, message, isShown) => {
  const mutedUntil = notifyLevel === "all" ? null : Date.now() + 60_000;
  addChat(db, "chat", { kind: "group", name: "Trip", notifyLevel, mutedUntil });
  addMessage(db, "mine", 1, { senderId: ME });
  const id = `new-${++count}`;
  addMessage(db, id, 2, message);
  const frame = { type: "event", event: { type: "message.new", message: { id } } } as ServerFrame;
  await noticeOf(frame, db, ME, notifications);
  const shown = notificationPhone.shown.map(({ title, content: { body } }) => [title, body.split(":")[0]]);
  expect(shown).toEqual(isShown ? [["Trip", "Ana"]] : []);
});

test("what a new connection brings is told at once, without what was read or deleted meanwhile", async () => {
  addChat(db, "chat", { myReadSeq: 1 });
  const ids = ["read", "a", "b", "gone"].map((name) => `late-${name}`);
  ids.forEach((id, index) => {
    addMessage(db, id, index + 1, { content: { text: id }, deletedAt: id === "late-gone" ? 1 : null });
  });
  const show = vi.spyOn(notifications, "show");
  const events = ids.map((id) => ({ type: "message.new", message: { id } }));
  await noticeOf({ type: "events", conversationId: "chat", events } as ServerFrame, db, ME, notifications);
  expect(show).toHaveBeenCalledOnce();
  expect(notificationPhone.shown[0].content).toMatchObject({
    subtitle: "2 new messages",
    body: "late-b\nlate-a",
  });
});
