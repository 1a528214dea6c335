/*
 * Picks the friends whose birthday is known and turns them into yearly reminders. The rows of the
 * query go through `birthdayReminder` to a keeper, which finds its own among the phone's reminders
 * by the prefix of the id.
 */
import { and, eq, isNotNull, ne } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { users } from "../../db/schema/chats";
import { t } from "../../foundation/i18n";
import type { KeptReminder } from "./keptReminders";

export const BIRTHDAY = "birthday-";

interface Friend {
  id: string;
  displayName: string;
  /** Month and day, as "07-14". */
  birthday: string;
}

export function friendsWithBirthdays(db: AppDatabase, meId: string): Friend[] {
  const { id, displayName, birthday, deleted, blocked } = users;
  const isFriend = and(ne(id, meId), eq(deleted, false), eq(blocked, false), isNotNull(birthday));
  const friends = db.select({ id, displayName, birthday }).from(users).where(isFriend).orderBy(id).all();
  // Also drops an empty birthday, which `isNotNull` lets through.
  return friends.filter((friend): friend is Friend => Boolean(friend.birthday));
}

export function birthdayReminder({ id, displayName, birthday }: Friend): KeptReminder {
  // "07-14" gives 7 and 14. A part that is missing or isn't a number becomes 1 below.
  const [month, day] = birthday.split("-").map(Number);
  return {
    id: BIRTHDAY + id,
    // 29 February comes in one year of four.
    when: { month: month || 1, day: month === 2 ? Math.min(day || 1, 28) : day || 1, hour: 9 },
    content: {
      title: t("🎂 It's {value}'s birthday", { value: displayName.split(" ")[0] }),
      body: t("Send them something nice today."),
      data: { path: `/user/${id}` },
    },
  };
}
