/*
 * Checks that a question to a worker that has left fails early.
 */
import { expect, test } from "vitest";
import { answerPage, ask, createMailbox, leave, WorkerSilent } from "./sharedMailbox.web";

test("a page that asks after its worker has left does not wait for an answer", () => {
  const mailbox = createMailbox();
  // Has to come first: otherwise answerPage, on this same thread, would sleep without a time
  // limit.
  leave(mailbox);
  answerPage(mailbox, () => "an answer");
  const askedAt = performance.now();
  expect(() => ask(mailbox, "too late")).toThrow(WorkerSilent);
  expect(performance.now() - askedAt).toBeLessThan(10_000);
});
