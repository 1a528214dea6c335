/*
 * Turns sharers into short texts by first name, for which the order of the list decides who is
 * named.
 */
import { t } from "../../foundation/i18n";
import type { Sharer } from "../shareQueries";

/** "Ana", "Ana and Ben", "Ana and 3 others". */
export function sharerNames(sharers: Pick<Sharer, "user">[]): string {
  const names = sharers.map(({ user }) => firstName(user.displayName));
  if (names.length <= 2) return names.join(t(" and "));
  // Four sharers give the first one's name and "3 others".
  return t("{value} and {value2} others", { value: names[0], value2: names.length - 1 });
}

export function firstName(displayName: string): string {
  // Cuts at the first space; a name without one comes back whole.
  return displayName.split(" ", 1)[0];
}

/** For the banner and the panel alike. */
export function othersText(others: Pick<Sharer, "user">[]): string {
  const names = sharerNames(others);
  return others.length === 1
    ? t("{names} is sharing live", { names })
    : t("{names} are sharing live", { names });
}
