/*
 * Checks the edges of the meetup rules: time windows, the place in the list, and the wording of
 * distances and times. The times are built from the local calendar, so the zone is fixed before
 * each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  distanceMeters,
  etaMinutes,
  formatDistance,
  isArrivalTime,
  isMeetupLive,
  meetupWhen,
  withFocusedMeetup,
} from "./meetupRules";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

beforeEach(() => vi.stubEnv("TZ", "Europe/Madrid"));
afterEach(() => vi.unstubAllEnvs());

test("a meetup is live and can be arrived at up to the very end of its windows", () => {
  const at = 100 * HOUR;
  // With the meetup at hour 100, it is live from hour 88 to hour 103, both included.
  const ends = [at - 12 * HOUR, at + 3 * HOUR];
  expect(ends.map((now) => isMeetupLive(at, now))).toEqual([true, true]);
  expect([isMeetupLive(at, ends[0] - 1), isMeetupLive(at, ends[1] + 1)]).toEqual([false, false]);
  expect([-HOUR - 1, -HOUR, HOUR, HOUR + 1].map((off) => isArrivalTime(at, at + off))).toEqual([
    false,
    true,
    true,
    false,
  ]);
});

test("an opened meetup takes its place by time, once", () => {
  const meetup = (id: string, at: number) => ({ message: { id }, at });
  const live = [meetup("b", 2), meetup("a", 1)];
  expect(withFocusedMeetup(live, meetup("c", 1.5)).map(({ message }) => message.id)).toEqual(["a", "c", "b"]);
  // "b" is in the list already, so the opened copy with another time is ignored and the order
  // stays.
  expect([withFocusedMeetup(live, meetup("b", 9)), withFocusedMeetup(live, null)]).toEqual([live, live]);
});

// The unit and the speed are chosen before rounding. So 1999 m reads "2.0 km" but is walked in 24
// minutes, while 2000 m goes at 25 km/h and takes 5. 9950 m reads "9.9 km", as 9.95 is held in
// binary as slightly less.
test.each([
  [0, "10 m", 1],
  [15, "20 m", 1],
  [994, "990 m", 12],
  [995, "1000 m", 12],
  [1050, "1.1 km", 13],
  [1999, "2.0 km", 24],
  [2000, "2.0 km", 5],
  [9950, "9.9 km", 24],
  [9951, "10.0 km", 24],
  [10_500, "11 km", 25],
])("%i m", (meters, text, minutes) => {
  expect([formatDistance(meters), etaMinutes(meters)]).toEqual([text, minutes]);
});

test("distances", () => {
  const madrid = { lat: 40.4168, lng: -3.7038 };
  expect(distanceMeters(madrid, madrid)).toBe(0);
  expect(distanceMeters(madrid, { lat: 41.3874, lng: 2.1686 }) / 1000).toBeCloseTo(505, 0);
  // Opposite points lie half the earth's circumference apart.
  expect(distanceMeters({ lat: 40, lng: 10 }, { lat: -40, lng: -170 })).toBeCloseTo(
    (Math.PI * 12_742_000) / 2,
    0,
  );
});

// `Math.round` takes halves upwards: 2.5 becomes 3, but -2.5 becomes -2 and still counts as now.
// 59.5 becomes 60 and gets a clock time.
test.each([
  [2.5 * MINUTE, "in 3 min"],
  [-2.5 * MINUTE, "now"],
  [-3 * MINUTE, "3 min ago"],
  [59.4 * MINUTE, "in 59 min"],
  [59.5 * MINUTE, "today 12:59 PM"],
  [-2 * HOUR, "earlier today 10:00 AM"],
  [24 * HOUR, "tomorrow 12:00 PM"],
  [48 * HOUR, "Thu, Jan 16 12:00 PM"],
  [-24 * HOUR, "Mon, Jan 13 12:00 PM"],
])("%i ms from noon reads %s", (offset, text) => {
  const noon = new Date(2025, 0, 14, 12).getTime();
  // The locale's format may put a special narrow space before AM or PM.
  expect(meetupWhen(noon + offset, noon).replace(/\s/g, " ")).toBe(text);
});

test("tomorrow is the next day, also when the clocks change in between", () => {
  const lateOnSaturday = new Date(2025, 2, 29, 23, 30).getTime();
  // This night has an hour less: 24 hours after Saturday 23:30 it is already Monday 00:30, so
  // tomorrow must be found by calendar day.
  const on = (day: number) => meetupWhen(new Date(2025, 2, day, 18).getTime(), lateOnSaturday);
  expect([on(30), on(31)]).toEqual([expect.stringMatching(/^tomorrow/), expect.stringMatching(/^Mon/)]);
});
