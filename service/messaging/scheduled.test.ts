/*
 * Tries scheduled messages against a started service whose clock is moved by hand. One test
 * follows a message that goes out while its sender is offline, the other one that a block holds
 * back until it gets a new time. Both use the same service and the same clock, so each joins its
 * own two people and computes times from the service's now.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { uuidv7 } from "../../src/model/ids";
import { type Device, startService } from "../testing/people";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

const schedule = (from: Device, conversationId: string, inMs: number) =>
  from.api.conversations.schedule(conversationId, {
    id: uuidv7(),
    kind: "text",
    content: { type: "text", text: "later" },
    sendAt: new Date(service.service.now() + inMs).toISOString(),
  });

test("a scheduled text goes out at its time although the app is closed", async () => {
  const [ana, ben] = await service.join("ana1", "ben1");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  // Five seconds ahead is too near and refused; a minute is accepted.
  await expect(schedule(ana, id, 5000)).rejects.toMatchObject({ code: "bad_request" });
  const later = await schedule(ana, id, 60_000);
  const moved = new Date(Date.parse(later.sendAt) + 60_000).toISOString();
  await ana.api.scheduled.reschedule(later.id, moved);
  ana.disconnect();

  // The first time was 60 s ahead and the moved one is 120 s ahead. At 61 s nothing may have gone
  // out; at 121 s it must have.
  service.controls!.clock(61_000);
  expect(ben.events).toEqual([]);
  service.controls!.clock(60_000);
  expect(ben.events).toMatchObject([
    { type: "message.new", message: { id: later.id, senderId: ana.userId } },
  ]);
  expect((await ana.api.scheduled.list()).scheduled).toEqual([]);
});

test("what may not be sent any more stays with the reason, and a new time gives it another try", async () => {
  const [ana, ben] = await service.join("ana2", "ben2");
  const { id } = await ana.api.conversations.createDirect(ben.userId);
  const later = await schedule(ana, id, 60_000);
  await ben.api.blocks.block(ana.userId);
  service.controls!.clock(61_000);
  const [failed] = (await ana.api.scheduled.list()).scheduled;
  expect(failed).toMatchObject({ id: later.id, failure: "You cannot write to this person" });
  // A refusal comes back as a result, not as a rejected call, and the row stays for another try.
  expect(await ana.api.scheduled.sendNow(later.id)).toEqual({ result: "failed" });

  await ben.api.blocks.unblock(ana.userId);
  const sendAt = new Date(service.service.now() + 60_000).toISOString();
  expect(await ana.api.scheduled.reschedule(later.id, sendAt)).toMatchObject({
    failedAt: null,
    failure: null,
  });
  // Sending now doesn't wait for the new time a minute ahead.
  expect(await ana.api.scheduled.sendNow(later.id)).toEqual({ result: "sent" });
  expect(ben.events).toHaveLength(1);
  // The row went away with the sending, and lookups are by owner too, so ben finds nothing to
  // cancel.
  await expect(ben.api.scheduled.cancel(later.id)).rejects.toMatchObject({ code: "not_found" });
});
