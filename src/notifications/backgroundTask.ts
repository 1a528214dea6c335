import { db } from "../db/connection";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { loadApiUrl } from "../foundation/serverAddress";
import { isJsonObject } from "../model/json";
import { callNotices } from "../platform/callNotices";
import type { NotificationResponse } from "../platform/notificationContract";
import { notifications } from "../platform/notifications";
import { isConnected } from "../sync/connection";
import { accountsHere, ownSignIn } from "./accounts";
import { runNotificationAction } from "./actions";
import { MESSAGES_CHANNEL, NOTIFICATION_TASK } from "./kinds";
import { accountOf, goneMessageOf, type SealedPush, sealedPushOf } from "./pushData";
import { onRingButton, runCallPush } from "./pushedCalls";
import { pushedMessages, settledMessages } from "./pushedMessages";
import { CALL_PLAN } from "./reminders/callPlans";
import { cancelMessageReminders } from "./reminders/messageReminders";
import { retractMessages, sealedNotificationId, showSealedPush } from "./sealedNotifications";

/** Once while the app loads, so that the system finds the task also when it starts the app without a screen. */
export function defineNotificationTask() {
  callNotices?.onButton(async (button, data) => {
    await onRingButton(button, data).catch(() => {}); // who was to know has seen it, or the ring ends by itself
  });
  notifications.defineTask(NOTIFICATION_TASK, async (event) => {
    try {
      await handleEvent(event);
    } catch {
      // A push that fails is not shown. The message itself comes when the app connects.
    }
  });
}

/** A button that was pressed, or a push that the system has left to the app. */
async function handleEvent(event: unknown): Promise<unknown> {
  if (!isJsonObject(event)) return;
  if ("actionIdentifier" in event)
    return runNotificationAction(event as unknown as NotificationResponse, null);

  const goneId = goneMessageOf(event.data);
  if (goneId) return takeBack(goneId, accountOf(event.data));
  const push = sealedPushOf(event.data);
  return push ? runSealedPush(push) : runCallPush(event.data);
}

/** Remembered, since the push of the message itself may come later. */
async function takeBack(messageId: string, to: string | null) {
  const settled = settledMessages(db);
  for (const name of [messageId, nameForOther(messageId, to)]) settled.add(name);
  await retractMessages(new Set([messageId]), notifications);
  await cancelMessageReminders(new Set([messageId]));
  await notifications.cancel(CALL_PLAN + messageId);
}

async function runSealedPush(push: SealedPush) {
  const signIn = await ownSignIn();
  const isOwn = signIn.state === "present" && (push.to === null || push.to === signIn.me.id);
  if (!isOwn) return showForOther(push);
  const own = { ...push, to: signIn.me.id };
  const outcome = await showSealedPush(own, notifications, pushedMessages(db));
  if (outcome !== "duplicate") await reportDelivered(push, signIn.token);
}

/** The connection does it where there is one. */
async function reportDelivered({ conversationId, seq }: SealedPush, token: string) {
  if (seq === undefined || isConnected()) return;
  await loadApiUrl(); // or the token would go to the default server
  await api.conversations.delivered(conversationId, seq, token);
}

/** Sent before its account was put aside, or signed out. Only the account's own database opens the message. */
async function showForOther({ to, conversationId, messageId, seq }: SealedPush) {
  const accounts = await accountsHere();
  const account = accounts?.find(({ id }) => id === to);
  if (accounts && !account) return;
  const settled = settledMessages(db);
  const name = nameForOther(messageId, to);
  if (settled.has(name)) return;
  settled.add(name);
  await notifications.show(sealedNotificationId(name), {
    body: account ? t("New message for @{username}", { username: account.username }) : t("New message"),
    data: { to, conversationId, messageId, seq },
    channel: MESSAGES_CHANNEL,
  });
}

/** The account in use can be in the same chat, and must hear of the message all the same. */
function nameForOther(messageId: string, to: string | null) {
  return `${messageId}-${to}`;
}
