import { type Href, router, usePathname } from "expo-router";
import { useEffect, useEffectEvent } from "react";
import { openInAccount } from "../auth/accounts/phoneAccounts";
import { takeSwitchIntent } from "../auth/accounts/switchAccount";
import { startCall } from "../calls/callActions";
import { myCallLinkSecret } from "../calls/myCallLinks";
import { totalUnread } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { errorMessage } from "../foundation/errorMessage";
import { goToChat } from "../links/goToChat";
import { appState } from "../platform/appState";
import type { NotificationResponse } from "../platform/notificationContract";
import { notifications } from "../platform/notifications";
import { useConnectionStore } from "../sync/connectionStore";
import { maybeEngine } from "../sync/engineInUse";
import { closeWindows } from "../ui/layers";
import { toast } from "../ui/toast";
import { askToLeave, unfinishedQuestion } from "../ui/useUnfinished";
import { dismissDelivered, runNotificationAction } from "./actions";
import { cancelStrayReminders } from "./clearing";
import { ACTION_CALL_BACK } from "./kinds";
import { accountOf, fieldsOf } from "./pushData";
import { configureNotifications, registerForPush } from "./registration";
import { isActionResponse, missedCallOf, responseData, responseKey, targetOf } from "./responses";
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
      // Notifications can have the name of an earlier one.
      const key = `${responseKey(response)} ${response.notification.date}`;
      if (key === last) return;
      last = key;
      notifications.forgetLastNotificationResponse();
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

/** At each start, then at each return to the app and each new connection until the service knows where pushes go. */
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
    if (!notifications.getsPushes) return;
    const stopWatching = appState.onChange((phase) => {
      if (phase === "active") void register();
    });
    const stopFollowing = useConnectionStore.subscribe((now, before) => {
      if (now.state !== "synced" || before.state === "synced") return;
      void register();
      maybeEngine()?.onceDelivered(() => void dismissDelivered().catch(() => {})); // a tap leads to the chat all the same
    });
    return () => {
      stopWatching();
      stopFollowing();
    };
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
    const question = unfinishedQuestion();
    if (question && !(await askToLeave(question))) return; // the app starts anew in the other account
    return openInAccount(to, targetOf(data)?.conversationId).catch((error) =>
      toast(errorMessage(error), "error"),
    );
  }
  if (response.actionIdentifier === ACTION_CALL_BACK) {
    const call = missedCallOf(response);
    if (!call) return;
    goToChat(call.conversationId);
    return startCall(call.conversationId, call.kind);
  }
  const { type, linkId } = fieldsOf(data) ?? {};
  if (type === "call-link.guest") {
    const secret = typeof linkId === "string" && myCallLinkSecret(linkId);
    if (secret) openPage({ pathname: "/call-link", params: { k: secret } });
    return;
  }
  const target = tapTarget(data);
  if (!target) return;
  if ("chat" in target) return goToChat(target.chat, { messageId: target.messageId });
  openPage(target.path);
}

function openPage(page: Href) {
  closeWindows();
  router.push(page);
}
