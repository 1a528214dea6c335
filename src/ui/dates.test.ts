/*
 * Checks the wording and the date arithmetic of ./dates, mostly in tables of inputs and expected
 * texts. Where a function needs the present moment, the tests pass it in, so the day of the run
 * does not matter. The language is set again before each test; a test that changes the time zone
 * has to put it back itself.
 */
import { beforeEach, describe, expect, test } from "vitest";
import { setLanguage } from "../foundation/i18n";
import {
  formatClock,
  formatDayLabel,
  formatListStamp,
  formatStamp,
  formatTime,
  instant,
  laterChoices,
  stepClock,
  timeAgo,
  whenLabel,
  whenPhrase,
} from "./dates";

// Madrid: on 28 March 2027 the day has 23 hours, on 31 October 25.
process.env.TZ = "Europe/Madrid";
beforeEach(() => setLanguage("en", "en-GB"));

/**
 * A text without a zone is read as local time, here Madrid's.
 */
const at = (text: string) => new Date(text).getTime();

describe("what has happened", () => {
  // Midnights count, not hours: two minutes across midnight read "Yesterday", and so do the 48
  // hours 40 minutes to the end of 31 October. Five days back is still a weekday, six is a date. A
  // future moment gives a negative count and so a weekday.
  test.each([
    ["2027-05-12T00:00", "2027-05-12T23:59", "Today", "00:00"],
    ["2027-05-11T23:59", "2027-05-12T00:01", "Yesterday", "Yesterday"],
    ["2027-03-27T23:30", "2027-03-28T23:30", "Yesterday", "Yesterday"],
    ["2027-10-30T00:10", "2027-10-31T23:50", "Yesterday", "Yesterday"],
    ["2027-05-07T12:00", "2027-05-12T12:00", "Friday", "Friday"],
    ["2027-05-06T12:00", "2027-05-12T12:00", "6 May", "6 May"],
    ["2026-12-30T12:00", "2027-01-02T12:00", "Wednesday", "Wednesday"],
    ["2026-12-20T12:00", "2027-01-02T12:00", "20 Dec 2026", "20 Dec 2026"],
    ["2027-05-14T12:00", "2027-05-12T12:00", "Friday", "Friday"],
  ])("%s seen at %s is %s, in a row %s", (stamp, now, label, inRow) => {
    expect(formatDayLabel(at(stamp), at(now))).toBe(label);
    expect(formatListStamp(at(stamp), at(now))).toBe(inRow);
  });

  // The unit is chosen before rounding, so 59.5 minutes read "60 min ago", not "1 h ago". A stamp
  // from the future counts as zero elapsed.
  test.each([
    [-5000, "just now"],
    [44_999, "just now"],
    [45_000, "1 min ago"],
    [90_000, "2 min ago"],
    [59.5 * 60_000, "60 min ago"],
    [3_600_000, "1 h ago"],
    [1.5 * 3_600_000, "2 h ago"],
    [86_399_999, "24 h ago"],
    [86_400_000, "yesterday"],
    [172_799_999, "yesterday"],
    [60 * 3_600_000, "3 days ago"],
  ])("%i ms ago reads %s", (elapsed, text) => {
    expect(timeAgo(1_800_000_000_000 - elapsed, 1_800_000_000_000)).toBe(text);
  });

  // Seconds are cut, not rounded: 65,999 ms are 65 s, or 1:05.
  test.each([
    [-1, "0:00"],
    [65_999, "1:05"],
    [3_599_999, "59:59"],
    [3_725_000, "1:02:05"],
  ])("a timer of %i ms reads %s", (ms, text) => {
    expect(formatClock(ms)).toBe(text);
  });
});

describe("what is to come", () => {
  const now = new Date("2027-03-27T14:00");

  // 2 April is six days ahead and keeps its weekday, though only 143 hours lie between the two
  // midnights: 143 / 24 is rounded to 6. From the seventh day on, "Sat" could mean today, so the
  // date is given.
  test.each([
    ["2027-03-27T18:00", "18:00", "at 18:00"],
    ["2027-03-28T18:00", "Tomorrow 18:00", "tomorrow at 18:00"],
    ["2027-04-02T10:05", "Fri 10:05", "on Fri at 10:05"],
    ["2027-04-03T18:00", "3 Apr, 18:00", "on 3 Apr at 18:00"],
    ["2027-03-26T18:00", "26 Mar, 18:00", "on 26 Mar at 18:00"],
  ])("%s is %s, or %s in a sentence", (when, label, phrase) => {
    expect([whenLabel(new Date(when), now), whenPhrase(new Date(when), now)]).toEqual([label, phrase]);
  });

  // The evening needs more than 45 minutes before 20:00, so 19:15 sharp is too late. On a Sunday,
  // Monday would repeat tomorrow and is left out; on a Monday it means a week later, 10 + 7 = 17.
  test.each([
    [
      "Saturday, clocks change at night",
      now,
      "evening 27T20 tomorrow-9 28T09 tomorrow-18 28T18 monday 29T09",
    ],
    ["Sunday, too late for the evening", new Date("2027-05-09T19:15"), "tomorrow-9 10T09 tomorrow-18 10T18"],
    [
      "Monday, just in time",
      new Date("2027-05-10T19:14:59"),
      "evening 10T20 tomorrow-9 11T09 tomorrow-18 11T18 monday 17T09",
    ],
  ])("quick choices on a %s", (_, from, expected) => {
    const [preset, ...choices] = laterChoices(from, [{ minutes: 20, label: "In 20 minutes" }]);
    expect(preset).toEqual({
      key: "in-20",
      label: "In 20 minutes",
      at: new Date(from.getTime() + 20 * 60_000),
    });
    const twoDigits = (value: number) => String(value).padStart(2, "0");
    const texts = choices.map((c) => `${c.key} ${twoDigits(c.at.getDate())}T${twoDigits(c.at.getHours())}`);
    expect(texts.join(" ")).toBe(expected);
  });

  // 09:07 is 36.47 quarters: up gives 37, or 09:15, and down gives 36, or 09:00. A clock on a
  // quarter moves by a whole one.
  test.each([
    ["09:07", "09:00", "09:15"],
    ["09:15", "09:00", "09:30"],
    ["00:00", null, "00:15"],
    ["00:07", "00:00", "00:15"],
    ["23:45", "23:30", null],
    ["23:59", "23:45", null],
  ])("quarter hours around %s", (clock, earlier, later) => {
    expect([stepClock(clock, -1), stepClock(clock, 1)]).toEqual([earlier, later]);
  });
});

test("languages and locales", () => {
  const evening = instant("2027-05-03", "18:05").getTime();
  const nextDay = instant("2027-05-04", "10:00").getTime();
  expect(formatStamp(evening)).toBe("3 May 2027, 18:05");
  setLanguage("en", "en-US");
  // The space before PM may be a narrow no-break one, depending on the locale data; \s matches
  // either.
  expect(formatTime(evening)).toMatch(/^06:05\sPM$/);
  setLanguage("es", "es-ES");
  expect(formatStamp(evening)).toBe("3 may 2027, 18:05");
  expect(formatDayLabel(evening, nextDay)).toBe("Ayer");
  expect(whenPhrase(new Date(nextDay), new Date(evening))).toBe("mañana a las 10:00");
});

test("times follow the phone into another time zone", () => {
  const noonInMadrid = at("2027-05-03T12:00");
  expect(formatTime(noonInMadrid)).toBe("12:00");
  process.env.TZ = "America/New_York";
  // The formatter made for the first call is used again here, so this fails if it holds on to
  // Madrid's offset.
  expect(formatTime(noonInMadrid)).toBe("06:00");
  process.env.TZ = "Europe/Madrid";
});
