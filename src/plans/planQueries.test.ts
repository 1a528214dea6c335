/*
 * Runs the plan queries against a database in memory that is opened anew for each test. The two
 * helpers at the end write rows straight into the tables, and `lastTime` gives each row a later
 * creation time than the one before, so that ties in the order have a definite outcome. Today is
 * passed in, which keeps the results independent of the clock.
 */
import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "../db/handle";
import { openDatabase } from "../db/openDatabase";
import { conversationMembers, conversations, users } from "../db/schema/chats";
import { planExpenses, planItems, plans } from "../db/schema/places";
import { bannerPlan, expensesOf, mayChangePlans, myEffect, plansIn, planTotals } from "./planQueries";

const TODAY = "2025-06-10";
const by = { createdBy: "me", conversationId: "chat", updatedAt: 0 };

let db: AppDatabase;
let lastTime: number;
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
  lastTime = 0;
});

// Ended plans go by their first day, latest first: the one from June 1 precedes the one from
// January 1, though that one ended a week later. The undated ones tie and keep the order in which
// they were created.
test("what is on or comes next stands first, and above the messages", () => {
  addPlan("ended early", "2025-01-01", "2025-06-09");
  addPlan("ended late", "2025-06-01", "2025-06-02");
  addPlan("undated", null);
  addPlan("undated too", null);
  addPlan("next year", "2026-06-01");
  addPlan("tomorrow", "2025-06-11");
  expect(titles()).toEqual([
    ...["tomorrow", "next year", "undated", "undated too", "ended late", "ended early"],
  ]);
  const banner = () => bannerPlan(db, "chat", TODAY, 0)?.title;
  expect(banner()).toBe("tomorrow");
  // Takes the banner from "tomorrow", as a plan under way ranks above one to come. The chat
  // "other" has no plans and gets null.
  addPlan("on", "2025-06-01", "2025-06-20");
  expect([titles()[0], banner(), bannerPlan(db, "other", TODAY)]).toEqual(["on", "on", null]);
});

// Ana owes 1500 for dinner, is owed 1000 for the taxi and pays 1500 back: -1500 + 1000 + 1500 =
// 1000. Only dinner and taxi add up to the 4000 spent.
test("payments count in balances, not in what was spent", () => {
  const [dinner, half] = [3000, 1500];
  addExpense("dinner", "expense", "me", dinner, { me: half, ana: half }, "2025-06-01");
  addExpense("taxi", "expense", "ana", 1000, { ben: 1000 }, "2025-06-03");
  addExpense("back", "transfer", "ana", half, { me: half }, "2025-06-01");
  for (const doneAt of [null, 5]) {
    const item = { id: `${doneAt}`, planId: "plan", text: "Tickets", position: 1, createdAt: 0 };
    db.insert(planItems)
      .values({ ...by, ...item, doneAt })
      .run();
  }
  const totals = planTotals(db, "plan", "ana");
  expect(totals).toMatchObject({
    spentMinor: 4000,
    expenseCount: 2,
    myBalance: 1000,
    itemCount: 2,
    doneCount: 1,
  });
  expect(Object.fromEntries(totals.balances)).toEqual({ me: 0, ana: 1000, ben: -1000 });

  const listed = expensesOf(db, "plan");
  // Dinner and the payment share a day, so the later entry comes first.
  expect(listed.map(({ id }) => id)).toEqual(["taxi", "back", "dinner"]);
  expect(listed.map((expense) => myEffect(expense, "me"))).toEqual([0, -half, half]);
});

// Closed are "left", which was left, "channel", where only admins post, and "old pair", whose
// other person is blocked. Ben is in "crew" as well, but a block counts only between two people.
test("plans change only where the service would take it", () => {
  const groups = { crew: "group", left: "group", channel: "group" } as const;
  const chats = { pair: "direct", "old pair": "direct", ...groups } as const;
  for (const [id, kind] of Object.entries(chats)) {
    const times = { createdAt: 0, updatedAt: 0 };
    db.insert(conversations)
      .values({
        id,
        kind,
        left: id === "left",
        postMessages: id === "channel" ? "admins" : "everyone",
        ...times,
      })
      .run();
    for (const userId of ["me", id === "pair" ? "ana" : "ben"]) {
      db.insert(conversationMembers).values({ conversationId: id, userId, joinedAt: 0 }).run();
    }
  }
  // Only Ben gets a user row: Ana has none, and that does not close "pair".
  const ben = { id: "ben", username: "ben", displayName: "Ben", createdAt: 0, updatedAt: 0 };
  db.insert(users)
    .values({ ...ben, blocked: true })
    .run();
  const open = Object.keys(chats).filter((id) => mayChangePlans(db, id, "me"));
  expect(open).toEqual(["pair", "crew"]);
  // Has no condition, so it makes an admin of each member in each chat.
  db.update(conversationMembers).set({ role: "admin" }).run();
  expect(mayChangePlans(db, "channel", "me")).toBe(true);
});

function titles() {
  return plansIn(db, "chat", TODAY).map(({ title }) => title);
}

/**
 * Without a last day the plan lasts one day, or has no dates if the first is null too.
 */
function addPlan(title: string, startsOn: string | null, endsOn = startsOn) {
  const plan = { id: title, title, startsOn, endsOn, currency: "EUR", createdAt: ++lastTime };
  db.insert(plans)
    .values({ ...by, ...plan })
    .run();
}

function addExpense(
  id: string,
  kind: "expense" | "transfer",
  paidBy: string,
  amountMinor: number,
  shares: Record<string, number>,
  spentOn: string,
) {
  const parts = Object.entries(shares).map(([userId, part]) => ({ userId, amountMinor: part }));
  const expense = { id, kind, paidBy, amountMinor, parts, spentOn, planId: "plan", title: id };
  db.insert(planExpenses)
    .values({ ...by, ...expense, splitMode: "amounts", createdAt: ++lastTime })
    .run();
}
