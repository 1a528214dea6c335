/*
 * Pins the countdown to a birthday, the leap-day rule and the wording of the next date; today is
 * passed as a string except for the null case.
 */
import { expect, test } from "vitest";
import { birthdayWhen, daysUntilBirthday, isBirthday } from "./birthdays";

test.each([
  ["02-29", "2027-02-28", 0],
  ["02-29", "2027-03-01", 365], // on the 29th itself
  ["02-29", "2028-02-28", 1],
  ["02-29", "2028-02-29", 0],
  ["02-29", "2100-02-28", 0],
  ["01-01", "2027-12-31", 1],
  ["03-30", "2027-03-28", 2], // the clocks change in between
])("a birthday on %s is %s + %i days", (birthday, today, days) => {
  expect(daysUntilBirthday(birthday, today)).toBe(days);
  expect(isBirthday(birthday, today)).toBe(days === 0);
});

test("says when the next birthday is", () => {
  // 31 May is 30 days off and still counted; 1 June is 31 off and gets its date.
  const whens = ["05-01", "05-02", "05-31", "06-01"].map((day) => birthdayWhen(day, "2027-05-01"));
  expect(whens).toEqual(["today", "tomorrow", "in 30 days", "June 1"]);
  expect(isBirthday(null)).toBe(false);
});
