/*
 * Puts together the notification parts for a signed-in account, by what the platform can do:
 * PageRing where no pushes come, the reminder keepers where notifications can be scheduled.
 */
import { useEffect } from "react";
import { useAuthStore } from "../auth/authStore";
import { usePrefsStore } from "../foundation/prefs";
import { notifications } from "../platform/notifications";
import { hideWords } from "./hideWords";
import { NotificationBridge } from "./NotificationBridge";
import { PageRing } from "./PageRing";
import { BirthdayKeeper, CallPlanKeeper } from "./reminders/Keepers";

/** Everything about notifications that works while somebody is signed in. */
export function NotificationKeepers({ meId }: { meId: string }) {
  // Previews count as on while the account isn't loaded.
  const previews = useAuthStore(({ me }) => me?.pushPreviews ?? true);
  const lockedChats = usePrefsStore((prefs) => prefs.lockedChats);
  useEffect(() => {
    if (previews && lockedChats.length === 0) return;
    // With previews off this picks every chat, otherwise just the locked ones. It runs again when
    // either setting changes.
    hideWords(meId, (chat) => !previews || lockedChats.includes(chat)).catch(() => {}); // the next start tries again
  }, [meId, previews, lockedChats]);
  return (
    <>
      <NotificationBridge meId={meId} />
      {!notifications.getsPushes && <PageRing meId={meId} />}
      {notifications.canSchedule && (
        <>
          <BirthdayKeeper meId={meId} />
          <CallPlanKeeper meId={meId} />
        </>
      )}
    </>
  );
}
