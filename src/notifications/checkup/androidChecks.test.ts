/*
 * Tests which checks fail for a given phone and how many of them count as problems. Each case
 * changes a few fields of a phone on which all is well.
 */
import { expect, test } from "vitest";
import type { NotificationHealth } from "../../platform/notificationContract";
import { androidChecks, isWholeCheckup, problemsIn } from "./androidChecks";

/**
 * At sdk 33 the check for the ring screen is left out, so ringScreenAllowed has no effect in these
 * cases.
 */
const WELL: NotificationHealth = {
  ...{ manufacturer: "google", notificationsOn: true, channelsOff: [], backgroundRestricted: false },
  ...{ sdk: 33, ringScreenAllowed: true, batteryUnrestricted: true },
};

// Each row holds a name, the changed fields, the count of problems and the titles of the failed
// checks. Count and titles can differ: an optimized battery has a title but counts 0, being
// advice, until the maker is a strict one.
test.each<[string, Partial<NotificationHealth>, number, string[]]>([
  ["nothing", {}, 0, []],
  ["all notifications", { notificationsOn: false, channelsOff: ["messages"] }, 1, ["Notifications are off"]],
  ["one kind", { channelsOff: ["calls"] }, 1, ["Calls is turned off"]],
  ["both kinds", { channelsOff: ["messages", "calls"] }, 1, ["Messages and Calls are turned off"]],
  ["the background", { backgroundRestricted: true }, 1, ["Battery use is restricted"]],
  ["what saves battery", { batteryUnrestricted: false }, 0, ["Battery: optimized"]],
  [
    "what saves battery on a strict phone",
    { batteryUnrestricted: false, manufacturer: "redmi" },
    1,
    ["Xiaomi phones put apps to sleep"],
  ],
])("%s is in the way", (_what, health, problems, titles) => {
  const checks = androidChecks({ ...WELL, ...health });
  expect(problemsIn(checks)).toBe(problems);
  expect(checks.filter(({ ok }) => !ok).map(({ title }) => title)).toEqual(titles);
});

// With null the "restricted" item is missing, though no check has failed.
test("a phone that doesn't tell whether it stops apps in the background isn't called well", () => {
  const isSure = (backgroundRestricted: boolean | null) =>
    isWholeCheckup(androidChecks({ ...WELL, backgroundRestricted }));
  expect([isSure(false), isSure(null)]).toEqual([true, false]);
});
