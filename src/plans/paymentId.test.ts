/*
 * Checks that two phones derive the same id for one payment, and that a later payment between the
 * same people gets another. The steps depend on their order, since rows added to Ana's database
 * stay there for the checks that follow.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { planExpenses } from "../db/schema/places";
import { paymentId, paymentsBefore } from "./paymentId";

const PAYMENT = { from: "ben", to: "ana", amountMinor: 1500 };

test("a payment has one id for everybody who knows the same ones before it, and the next one another", () => {
  const [ana, ben] = [openDatabase(":memory:").db, openDatabase(":memory:").db];
  const id = paymentId(ana, "plan", PAYMENT);
  expect(paymentId(ben, "plan", PAYMENT)).toBe(id);
  const others = [
    { ...PAYMENT, amountMinor: 1501 },
    { ...PAYMENT, from: "ana", to: "ben" },
  ];
  expect(others.map((other) => paymentId(ana, "plan", other))).not.toContain(id);

  const { from: paidBy, to: userId, amountMinor } = PAYMENT;
  const row = { planId: "plan", conversationId: "chat", title: "", splitMode: "amounts" as const };
  const times = { spentOn: "2026-01-01", createdAt: 1, updatedAt: 1 };
  const add = (other: object) =>
    ana
      .insert(planExpenses)
      .values({
        ...row,
        ...times,
        id,
        paidBy,
        amountMinor,
        kind: "transfer",
        parts: [{ userId, amountMinor }],
        ...other,
      })
      .run();
  // Neither may count as an earlier payment: one goes to somebody else, the other is no transfer.
  add({ id: "between others", parts: [{ userId: "cleo", amountMinor }] });
  add({ id: "no payment", kind: "expense" });
  expect(paymentId(ana, "plan", PAYMENT)).toBe(id);

  const begun = paymentsBefore(ana, "plan");
  // Created after `begun` and unknown to it, so it is ignored there; a fresh snapshot contains it,
  // and the id changes.
  add({ createdAt: begun.at + 1 });
  expect(paymentId(ana, "plan", PAYMENT, begun), "both write it down at once").toBe(id);
  expect(paymentId(ana, "plan", PAYMENT)).not.toBe(id);
  // Its id is missing from `begun` too, but its earlier time makes it count.
  add({ id: "older", createdAt: begun.at - 1 });
  expect(paymentId(ana, "plan", PAYMENT, begun), "loaded late").not.toBe(id);
});
