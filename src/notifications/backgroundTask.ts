import type { StoredSignIn } from "../auth/storedSignIn";
import { db } from "../db/connection";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { loadApiUrl } from "../foundation/serverAddress";
import { repeatStops } from "../location/sharing/alignShares";
import { isJsonObject } from "../model/json";
import { callNotices } from "../platform/callNotices";
import type { NotificationResponse } from "../platform/notificationContract";
import { notifications } from "../platform/notifications";
import { isConnected } from "../sync/connection";
import { accountsHere, ownSignIn } from "./accounts";
import { dismissDelivered, runNotificationAction } from "./actions";
import { retryAnswers } from "./deliverAnswer";
import { MESSAGES_CHANNEL, NOTIFICATION_TASK } from "./kinds";
import { accountOf, goneMessageOf, type SealedPush, sealedPushOf } from "./pushData";
import { onRingButton, runCallPush } from "./pushedCalls";
import { pushedMessages, settledMessages } from "./pushedMessages";
import { CALL_PLAN, callPlanOf, callPlanReminder } from "./reminders/callPlans";
import { scheduleKept } from "./reminders/keptReminders";
import { cancelMessageReminders } from "./reminders/messageReminders";
import {
  type PushedMessages,
  retractMessages,
  sealedNotificationId,
  showSealedPush,
} from "./sealedNotifications";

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

/**
 * Remembered, since the push of the message itself may come later. Another account on this phone may have the same
 * message, and keep it.
 */
async function takeBack(messageId: string, to: string | null) {
  const settled = settledMessages(db);
  settled.add(nameForOther(messageId, to));
  if (isFor(await ownSignIn(), to)) settled.add(messageId);

  const gone = new Set([messageId]);
  const isTheirs = (data: unknown) => to === null || [null, to].includes(accountOf(data));
  const shown = async () => (await notifications.shown()).filter(({ data }) => isTheirs(data));
  await retractMessages(gone, { ...notifications, shown });
  await cancelMessageReminders(gone, isTheirs);
  const callPlan = (await notifications.scheduled()).find(({ id }) => id === CALL_PLAN + messageId);
  if (callPlan && isTheirs(callPlan.data)) await notifications.cancel(callPlan.id);
}

async function runSealedPush(push: SealedPush) {
  const signIn = await ownSignIn();
  if (!isFor(signIn, push.to)) return showForOther(push);
  const own = { ...push, to: signIn.me.id };
  const messages = pushedMessages(db);
  const outcome = await showSealedPush(own, notifications, messages);
  if (outcome === "duplicate") return;
  await loadApiUrl(); // or the token would go to the default server
  // None of them is a reason to leave out another.
  await Promise.allSettled([
    remindOfCall(own, messages),
    reportDelivered(push, signIn.token),
    isConnected() || retryAnswers().then(dismissDelivered),
    isConnected() || repeatStops(db, signIn.token),
  ]);
}

/** Here already: who reads of a planned call in its notification may not open the app before. */
async function remindOfCall({ to, kind, ...push }: SealedPush & { to: string }, messages: PushedMessages) {
  const content = kind === "callplan" && messages.open({ to, kind, ...push });
  const plan = isJsonObject(content) && callPlanOf({ ...push, content });
  if (!plan || plan.at <= Date.now()) return;
  const isDiscreet = await messages.isDiscreet(push.conversationId);
  await scheduleKept(callPlanReminder(plan, !isDiscreet), to);
}

function isFor(signIn: StoredSignIn, to: string | null): signIn is StoredSignIn & { state: "present" } {
  return signIn.state === "present" && (to === null || to === signIn.me.id);
}

/** The connection does it where there is one. */
async function reportDelivered({ conversationId, seq }: SealedPush, token: string) {
  if (seq === undefined || isConnected()) return;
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
