import { afterAll, beforeAll, expect, test } from "vitest";
import { uuidv7 } from "../../src/model/ids";
import { startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

const newPlan = (conversationId: string) => ({
  type: "plan.save" as const,
  id: uuidv7(),
  conversationId,
  title: "Lisbon",
  emoji: null,
  cover: null,
  startsOn: null,
  endsOn: null,
  currency: "EUR",
});

const newExpense = (planId: string, paidBy: string) => ({
  type: "expense.save" as const,
  id: uuidv7(),
  planId,
  kind: "expense" as const,
  title: "Dinner",
  amountMinor: 900,
  paidBy,
  splitMode: "equal" as const,
  parts: [{ userId: paidBy, amountMinor: 900 }],
  category: null,
  spentOn: "2026-05-01",
  receiptBlobId: null,
});

test("a repeated save gives one notice, and a later one changes neither maker nor currency", async () => {
  const [ana, ben] = await service.join("ana1", "ben1");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const plan = newPlan(id);
  const ref = uuidv7();
  for (let time = 1; time <= 2; time++) ana.request(plan, ref);
  expect(ben.events).toMatchObject([{ type: "plan.saved", created: true }]);

  ana.request(newExpense(plan.id, ana.userId));
  ben.request({ ...plan, title: "Porto", currency: "USD" });
  const saved = { title: "Porto", currency: "EUR", createdBy: ana.userId };
  expect(ana.events.at(-1)).toMatchObject({ type: "plan.saved", created: false, plan: saved });
  ben.connect();
  expect(ben.received("snapshot")[0].conversations[0].plans).toMatchObject([saved]);
});

test("who ticked an item stays named while it is done, and everything goes with its plan", async () => {
  const [ana, ben, cleo] = await service.join("ana2", "ben2", "cleo2");
  const memberIds = [ben.userId, cleo.userId];
  const { id } = await ana.api.conversations.createGroup({ name: "Trip", memberIds });
  const plan = newPlan(id);
  ben.request(plan);
  cleo.request(newExpense(plan.id, cleo.userId));
  const item = { type: "checklist.save" as const, id: uuidv7(), planId: plan.id, text: "Tickets" };
  for (const who of [cleo, ana]) who.request({ ...item, assigneeId: null, position: 1, done: true });
  const { items, expenses } = await ana.api.plans.list(id);
  expect([items.length, expenses.length, items[0].doneBy]).toEqual([1, 1, cleo.userId]);

  expect(cleo.request({ type: "plan.delete", planId: plan.id })).toBe("forbidden");
  expect(ana.request({ type: "plan.delete", planId: plan.id })).toMatchObject({ type: "ok" });
  expect(await ana.api.plans.list(id)).toEqual({ plans: [], expenses: [], items: [] });
  expect(cleo.request(newExpense(plan.id, cleo.userId))).toBe("not_found");
});

test("a save changes only what it names, and brings nothing back that was deleted", async () => {
  const [ana, ben] = await service.join("ana5", "ben5");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const plan = newPlan(id);
  const expense = newExpense(plan.id, ana.userId);
  const item = {
    type: "checklist.save" as const,
    id: uuidv7(),
    planId: plan.id,
    text: "Tickets",
    position: 1,
  };
  for (const frame of [plan, expense, { ...item, assigneeId: null, done: true }]) ana.request(frame);

  const corrections = [
    { ...plan, title: "Porto", emoji: "🏝️", changes: ["title"] },
    { ...expense, title: "Supper", amountMinor: 1, changes: ["title"] },
    { ...item, text: "Train", assigneeId: ben.userId, done: false, changes: ["assigneeId"] },
  ];
  for (const frame of corrections) ben.request(frame);
  expect(await ana.api.plans.list(id)).toMatchObject({
    plans: [{ title: "Porto", emoji: null }],
    expenses: [{ title: "Supper", amountMinor: 900 }],
    items: [{ text: "Tickets", assigneeId: ben.userId, doneBy: ana.userId }],
  });
  ana.request({ type: "plan.delete", planId: plan.id });
  for (const frame of corrections) expect(ben.request(frame)).toBe("not_found");
});

test("nobody reaches into another chat's plan by its id", async () => {
  const [ana, ben, cleo] = await service.join("ana3", "ben3", "cleo3");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const { id: own } = await cleo.api.conversations.createDirect(cleo.userId);
  const plan = newPlan(id);
  ana.request(plan);
  expect(cleo.request({ ...plan, conversationId: own })).toBe("conflict");
  expect(cleo.request(newExpense(plan.id, cleo.userId))).toBe("not_found");
});

test("whoever may only read a channel starts no plan in it, and adds nothing to one", async () => {
  const [ana, ben] = await service.join("ana4", "ben4");
  const { id } = await ana.api.conversations.createGroup({
    name: "News",
    memberIds: [ben.userId],
    variant: "channel",
  });
  const plan = newPlan(id);
  expect(ben.request(plan)).toBe("forbidden");
  ana.request(plan);
  expect(ben.request(newExpense(plan.id, ben.userId))).toBe("forbidden");
  expect(ana.request(newExpense(plan.id, ana.userId))).toMatchObject({ type: "ok" });
});
