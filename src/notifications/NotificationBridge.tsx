import { router, usePathname } from "expo-router";
import { useEffect, useEffectEvent } from "react";
import { openInAccount } from "../auth/accounts/phoneAccounts";
import { takeSwitchIntent } from "../auth/accounts/switchAccount";
import { totalUnread } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { errorMessage } from "../foundation/errorMessage";
import { goToChat } from "../links/goToChat";
import { appState } from "../platform/appState";
import type { NotificationResponse } from "../platform/notificationContract";
import { notifications } from "../platform/notifications";
import { maybeEngine } from "../sync/engineInUse";
import { toast } from "../ui/toast";
import { runNotificationAction } from "./actions";
import { cancelStrayReminders } from "./clearing";
import { accountOf } from "./pushData";
import { configureNotifications, registerForPush } from "./registration";
import { isActionResponse, responseData, responseKey, targetOf } from "./responses";
import { tapTarget } from "./tapTarget";

/** The chat list is drawn by then, and the chat slides in over it. */
const SWITCH_PAUSE_MS = 300;

/** Ties the phone's notifications to the running app. Draws nothing. */
export function NotificationBridge({ meId }: { meId: string }) {
  useRegistration();
  // The address of every start gives way to the chats first.
  const hasPages = usePathname() !== "/";
  const answer = useEffectEvent((response: NotificationResponse) => follow(response, meId));
  useEffect(() => {
    if (!hasPages) return;
    let last: string | null = null;
    const stop = notifications.onResponse((response) => {
      const key = responseKey(response);
      if (key === last) return;
      last = key;
      notifications.forgetResponse();
      answer(response);
    });
    const timer = setTimeout(() => {
      const { conversationId } = takeSwitchIntent() ?? {};
      if (conversationId) goToChat(conversationId);
    }, SWITCH_PAUSE_MS);
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [hasPages]);
  return notifications.setBadge && <Badge meId={meId} setBadge={notifications.setBadge} />;
}

/** At each start, and at each return to the app until the service knows where pushes go. */
function useRegistration() {
  useEffect(() => {
    configureNotifications();
    cancelStrayReminders().catch(() => {}); // the next start tries again
    let state: "missing" | "under way" | "done" = "missing";
    const register = async () => {
      if (state !== "missing") return;
      state = "under way";
      state = (await registerForPush()) ? "done" : "missing";
    };
    void register();
    return appState.onChange((phase) => {
      if (phase === "active" && notifications.getsPushes) void register();
    });
  }, []);
}

interface BadgeProps {
  meId: string;
  setBadge: (count: number) => Promise<void>;
}

function Badge({ meId, setBadge }: BadgeProps) {
  const unread = useDbQuery(
    (db) => totalUnread(db, meId),
    [meId],
    ["conversations", "messages", "conversation_members"],
  );
  useEffect(() => {
    setBadge(unread).catch(() => {}); // many phones show none
  }, [unread, setBadge]);
  return null;
}

async function follow(response: NotificationResponse, meId: string) {
  // Also for another account: to change accounts would lose what was typed.
  if (isActionResponse(response)) return void runNotificationAction(response, maybeEngine());

  const data = responseData(response);
  const to = accountOf(data);
  if (to && to !== meId) {
    return openInAccount(to, targetOf(data)?.conversationId).catch((error) =>
      toast(errorMessage(error), "error"),
    );
  }
  const target = tapTarget(data);
  if (!target) return;
  if ("path" in target) router.push(target.path);
  else goToChat(target.chat, { messageId: target.messageId });
}
