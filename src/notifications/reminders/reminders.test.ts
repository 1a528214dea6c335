/*
 * Checks what is left on the phone's list after reminders are set, kept and cancelled. Message
 * reminders go there directly; birthdays and planned calls go through a keeper, which compares the
 * wanted list with the phone's. The phone is emptied before each test, and keepers and databases
 * are made inside the tests that use them.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { users } from "../../db/schema/chats";
import { openRecorded } from "../../db/testing/recordStatements";
import { ANA, addChat, addMessage, BEN, ME } from "../../db/testing/rows";
import { notificationPhone, notifications } from "../../platform/notifications.node";
import { hideWords } from "../hideWords";
import { BIRTHDAY, birthdayReminder, friendsWithBirthdays } from "./birthdays";
import { CALL_PLAN, callPlanReminder, callPlans } from "./callPlans";
import { reminderKeeper } from "./keptReminders";
import {
  cancelConversationReminders,
  cancelMessageReminders,
  scheduleMessageReminder,
} from "./messageReminders";

beforeEach(() => notificationPhone.reset());

/**
 * Title first, then the values of `when` in their order: [title, 1000] for a moment, [title, 2,
 * 28, 9] for a day of the year at nine.
 */
const planned = () =>
  Object.fromEntries(
    [...notificationPhone.scheduled].map(([id, { content, when }]) => [
      id,
      [content.title, ...Object.values(when)],
    ]),
  );

/**
 * Long past, which doesn't matter here: plans that are over are left out in `CallPlanKeeper`, not
 * in the functions called below.
 */
const AT = 1000;
const reminder = { to: ME, chatTitle: "Trip", previews: true, conversationId: "chat", messageId: "message" };

test("reminders of a message go with it, and with its chat", async () => {
  for (const at of [AT, AT + 1]) await scheduleMessageReminder({ ...reminder, at });
  await scheduleMessageReminder({ ...reminder, at: AT, messageId: "other" });
  expect(planned()).toMatchObject({ "remind-message-1000": ["Reminder · Trip", AT] });
  // Takes both times of the message, 1000 and 1001, and leaves the other message in the same chat.
  await cancelMessageReminders(new Set(["message"]));
  expect(Object.keys(planned())).toEqual(["remind-other-1000"]);
  await cancelConversationReminders("chat");
  expect(planned()).toEqual({});
});

test("a chat that is locked later is no longer named, except to another account that has it open", async () => {
  await scheduleMessageReminder({ ...reminder, at: AT });
  await scheduleMessageReminder({ ...reminder, at: AT, to: BEN, messageId: "other" });
  // Both reminders are for the same chat, so the account in `to` alone decides which title goes.
  await hideWords(ME, (chat) => chat === "chat");
  expect(planned()).toEqual({
    "remind-message-1000": ["Reminder", AT],
    "remind-other-1000": ["Reminder · Trip", AT],
  });
});

test("birthdays are kept as the contacts have them, and those of another account stay", async () => {
  const { db } = openRecorded(":memory:");
  const person = { username: "x", createdAt: 1, updatedAt: 1 };
  // Ana alone passes the query: Ben is blocked, ME is the person, and Nobody has no birthday. Her
  // 29 February is kept as the 28th.
  const friends = [
    { id: ANA, displayName: "Ana Falk", birthday: "02-29" },
    { id: BEN, displayName: "Ben", birthday: "07-14", blocked: true },
    { id: ME, displayName: "Me", birthday: "07-14" },
    { id: "nobody", displayName: "Nobody", birthday: null },
  ];
  db.insert(users)
    .values(friends.map((friend) => ({ ...person, ...friend })))
    .run();
  const keep = reminderKeeper(BIRTHDAY, ME);
  const other = reminderKeeper(BIRTHDAY, BEN);
  await other([birthdayReminder({ id: "cleo", displayName: "Cleo", birthday: "12-31" })]);
  await keep(friendsWithBirthdays(db, ME).map(birthdayReminder));
  const cleo = { "birthday-cleo": ["🎂 It's Cleo's birthday", 12, 31, 9] };
  expect(planned()).toEqual({ ...cleo, [`birthday-${ANA}`]: ["🎂 It's Ana's birthday", 2, 28, 9] });
  // An empty list cancels what this account has under the prefix. Cleo's reminder has Ben in `to`,
  // so it isn't this keeper's to cancel.
  await keep([]);
  expect(planned()).toEqual(cleo);
});

test("two accounts on the phone have one friend: the one in use is told, at nine where the phone is", async () => {
  const ana = [birthdayReminder({ id: ANA, displayName: "Ana", birthday: "07-14" })];
  const made = vi.spyOn(notifications, "schedule");
  vi.stubEnv("TZ", "Europe/Madrid");
  // A new keeper each time knows nothing but the phone's list, as after a start. Ben's is
  // scheduled, ME's replaces it under the same id, and the third finds its own tag and does
  // nothing.
  for (const meId of [BEN, ME, ME]) await reminderKeeper(BIRTHDAY, meId)(ana);
  expect(made.mock.calls.map(([, { data }]) => data.to)).toEqual([BEN, ME]);
  // In July the offset in the tag goes from -120 to -540, so the reminder is made anew, the third
  // call in all.
  vi.stubEnv("TZ", "Asia/Tokyo");
  await reminderKeeper(BIRTHDAY, ME)(ana);
  expect(made).toHaveBeenCalledTimes(3);
  vi.unstubAllEnvs();
  made.mockRestore();
});

test("planned calls are found without reading all messages, and named only with previews", async () => {
  const { db, connection, record } = openRecorded(":memory:");
  addChat(db, "chat");
  const plan = (title: unknown, at: unknown) => ({ kind: "callplan" as const, content: { title, at } });
  addMessage(db, "call", 1, plan("Sunday", new Date(AT).toISOString()));
  // Left out by `callPlanOf`: the title is empty and "soon" is no date.
  addMessage(db, "broken", 2, plan("", "soon"));
  addMessage(db, "text", 3);
  const [{ sql, params }] = record(() => callPlans(db));
  // SQLite calls a step SCAN when it walks a whole table or index, and SEARCH when it looks rows
  // up. The single SCAN allowed is over the index that holds plans.
  const steps = connection
    .run(`explain query plan ${sql}`, params, "named")
    .rows.map(({ detail }) => String(detail));
  expect(steps.filter((step) => step.startsWith("SCAN"))).toEqual([
    expect.stringContaining("messages_call_plan_idx"),
  ]);

  const keep = reminderKeeper(CALL_PLAN, ME);
  for (const [previews, title] of [
    [true, "📅 Sunday is starting"],
    [false, "📅 A call is starting"],
  ] as const) {
    // The title is part of the tag, so the second round replaces the first under the same id.
    await keep(callPlans(db).map((one) => callPlanReminder(one, previews)));
    expect(planned()).toEqual({ "callplan-call": [title, AT] });
  }
});

test("an older state never comes after a newer one, and without permission nothing changes", async () => {
  const keep = reminderKeeper(BIRTHDAY, ME);
  const ana = [birthdayReminder({ id: ANA, displayName: "Ana", birthday: "01-02" })];
  // Neither waits for the other. The older job either sees that `newest` is no longer its list and
  // leaves, or finishes first and has its work cancelled by the newer one.
  await Promise.all([keep(ana), keep([])]);
  expect(planned()).toEqual({});
  notificationPhone.isAllowed = false;
  await keep(ana);
  expect(planned()).toEqual({});
});
