import { useEffect, useState } from "react";
import { useAuthStore } from "../../auth/authStore";
import { useDbQuery } from "../../db/liveQuery";
import { usePrefsStore } from "../../foundation/prefs";
import { BIRTHDAY, birthdayReminder, friendsWithBirthdays } from "./birthdays";
import { CALL_PLAN, callPlanReminder, callPlans } from "./callPlans";
import { type KeptReminder, reminderKeeper } from "./keptReminders";

/** A birthday greeting a year for each friend. Draws nothing. */
export function BirthdayKeeper({ meId }: { meId: string }) {
  const friends = useDbQuery((db) => friendsWithBirthdays(db, meId), [meId], ["users"]);
  useKept(BIRTHDAY, meId, friends, () => friends.map(birthdayReminder));
  return null;
}

/** Tells when a planned call begins. Draws nothing. */
export function CallPlanKeeper({ meId }: { meId: string }) {
  const plans = useDbQuery(callPlans, [], ["messages", "conversations"]);
  const previews = useAuthStore(({ me }) => me?.pushPreviews ?? true);
  const lockedChats = usePrefsStore((prefs) => prefs.lockedChats);
  const now = Date.now();
  const reminders = plans
    .filter(({ at }) => at > now)
    .map((plan) => callPlanReminder(plan, previews && !lockedChats.includes(plan.conversationId)));
  useKept(CALL_PLAN, meId, reminders.map(({ id, tag }) => `${id} ${tag}`).join("\n"), () => reminders);
  return null;
}

/** What fails is made good at the next change. */
function useKept(prefix: string, meId: string, from: unknown, make: () => KeptReminder[]) {
  const [keep] = useState(() => reminderKeeper(prefix, meId));
  // biome-ignore lint/correctness/useExhaustiveDependencies: `make` is a new function each time; `from` says when it answers anew
  useEffect(() => {
    keep(make()).catch(() => {});
  }, [keep, from]);
}
