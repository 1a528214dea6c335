import { t } from "../foundation/i18n";
import { daysBetween, isoDay } from "../foundation/rules/days";
import { datePiece } from "../ui/datePieces";

// A birthday is month and day, MM-DD. Whoever was born on 29 February celebrates on the 28th in other years.

export function isBirthday(birthday: string | null | undefined, today = isoDay()): boolean {
  return Boolean(birthday) && celebration(birthday!, yearOf(today)) === today;
}

/** 0 on the day itself. */
export function daysUntilBirthday(birthday: string | null | undefined, today = isoDay()): number | null {
  if (!birthday) return null;
  const thisYear = celebration(birthday, yearOf(today));
  const next = thisYear < today ? celebration(birthday, yearOf(today) + 1) : thisYear;
  return daysBetween(today, next);
}

/** "29 February", in the order and language of the reader. */
export function birthdayLabel(birthday: string): string {
  const [month, day] = birthday.split("-").map(Number);
  const inLeapYear = new Date(2000, month - 1, day);
  return datePiece("dayAndMonth", inLeapYear);
}

export function birthdayWhen(birthday: string, today = isoDay()): string {
  const days = daysUntilBirthday(birthday, today);
  if (days === 0) return t("today");
  if (days === 1) return t("tomorrow");
  return days !== null && days <= 30 ? t("in {days} days", { days }) : birthdayLabel(birthday);
}

function celebration(birthday: string, year: number): string {
  return `${year}-${birthday === "02-29" && !isLeapYear(year) ? "02-28" : birthday}`;
}

function isLeapYear(year: number) {
  return (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0;
}

function yearOf(day: string) {
  return Number(day.slice(0, 4));
}
