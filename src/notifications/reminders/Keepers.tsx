import { useCallback, useEffect, useState } from "react";
import { useAuthStore } from "../../auth/authStore";
import { db } from "../../db/connection";
import { useDbQuery } from "../../db/liveQuery";
import { getMessage } from "../../db/messageQueries";
import { usePrefsStore } from "../../foundation/prefs";
import { appState } from "../../platform/appState";
import { BIRTHDAY, birthdayReminder, friendsWithBirthdays } from "./birthdays";
import { CALL_PLAN, callPlanReminder, callPlans } from "./callPlans";
import { type KeptReminder, reminderKeeper } from "./keptReminders";

/** A birthday greeting a year for each friend. Draws nothing. */
export function BirthdayKeeper({ meId }: { meId: string }) {
  const friends = useDbQuery((db) => friendsWithBirthdays(db, meId), [meId], ["users"]);
  const make = useCallback(() => friends.map(birthdayReminder), [friends]);
  useKept(BIRTHDAY, meId, make);
  return null;
}

/** Tells when a planned call begins. Draws nothing. */
export function CallPlanKeeper({ meId }: { meId: string }) {
  const plans = useDbQuery(callPlans, [], ["messages", "conversations"]);
  const previews = useAuthStore(({ me }) => me?.pushPreviews ?? true);
  const lockedChats = usePrefsStore((prefs) => prefs.lockedChats);
  const make = useCallback(() => {
    const now = Date.now();
    return plans
      .filter(({ at }) => at > now)
      .map((plan) => callPlanReminder(plan, previews && !lockedChats.includes(plan.conversationId)));
  }, [plans, previews, lockedChats]);
  useKept(CALL_PLAN, meId, make, isNewPlan);
  return null;
}

function isNewPlan(id: string): boolean {
  return getMessage(db, id.slice(CALL_PLAN.length)) === undefined;
}

/**
 * Anew when something that they are made from changes, and at each return to the app: by then the person may have
 * allowed notifications, or be in another time zone. What fails is made good the next time.
 */
function useKept(prefix: string, meId: string, make: () => KeptReminder[], isNews?: (id: string) => boolean) {
  const [keep] = useState(() => reminderKeeper(prefix, meId, isNews));
  useEffect(() => {
    const update = () => void keep(make()).catch(() => {});
    update();
    return appState.onChange((phase) => {
      if (phase === "active") update();
    });
  }, [keep, make]);
}
