/*
 * Pins down the order of the devices and the wording of their labels, with a fixed time, zone and
 * language so that the results don't depend on the machine.
 */
import { beforeEach, expect, test } from "vitest";
import { setLanguage } from "../../foundation/i18n";
import type { Device } from "../../model/account";
import { lastActiveLabel, signedInLabel, sortDevices } from "./deviceLabels";

// The labels name local calendar days, so another zone could move a time near midnight to the next
// day.
process.env.TZ = "Europe/Madrid";
beforeEach(() => setLanguage("en", "en-GB"));

const now = Date.parse("2027-05-12T12:00:00+02:00");
const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
/**
 * Builds just the two fields that sorting and the activity label read. A negative number puts the
 * time in the future.
 */
const seen = (msAgo: number | null, current = false) =>
  ({ lastSeenAt: msAgo === null ? null : new Date(now - msAgo).toISOString(), current }) as Device;

test("this device comes first, then the ones used last, and those never seen in their own order", () => {
  const never = [seen(null), seen(null)];
  const [old, fresh, own] = [seen(2 * DAY_MS), seen(DAY_MS), seen(9 * DAY_MS, true)];
  const sorted = sortDevices([never[0], old, never[1], own, fresh]);
  // Turns each device into its expected place. The last two, 3 and 4, show that devices never seen
  // keep their order.
  expect(sorted.map((device) => [own, fresh, old, ...never].indexOf(device))).toEqual([0, 1, 2, 3, 4]);
});

test.each([
  [null, "No recent activity"],
  [-MINUTE_MS, "Active now"],
  [5 * MINUTE_MS - 1000, "Active now"],
  [5 * MINUTE_MS, "Active 5 min ago"],
  [7 * DAY_MS - 1, "Active 7 days ago"],
  [7 * DAY_MS, "Last active 5 May"],
])("last seen %s ms ago: %s", (msAgo, label) => {
  expect(lastActiveLabel(seen(msAgo), now)).toBe(label);
  expect(lastActiveLabel(seen(msAgo, true), now)).toBe("Active now");
});

// 23:50 is only 12 hours and 10 minutes before now, yet it counts as yesterday: the day decides,
// not the hours.
test.each([
  ["2027-05-12T00:10:00+02:00", "Signed in today"],
  ["2027-05-11T23:50:00+02:00", "Signed in yesterday"],
  ["2027-04-03T09:00:00+02:00", "Signed in on 3 Apr"],
])("a sign-in at %s: %s", (createdAt, label) => {
  expect(signedInLabel(createdAt, now)).toBe(label);
});
