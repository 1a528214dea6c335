import { t } from "../foundation/i18n";
import { appState } from "../platform/appState";
import { ONGOING_CHANNEL, RINGING_CHANNEL } from "../platform/callNoticeContract";
import type { NotificationKinds } from "../platform/notificationContract";
import { isActiveConversation } from "./activeConversation";
import { fieldsOf } from "./pushData";

/** Names that the service's pushes and the phone's own settings know as well. */
export const MESSAGE_CATEGORY = "message";
/** For chats in which this person can't write. */
export const READ_ONLY_CATEGORY = "read-only";
export const MISSED_CALL_CATEGORY = "missed-call";
export const ACTION_REPLY = "reply";
export const ACTION_READ = "read";
export const ACTION_CALL_BACK = "call-back";

export const MESSAGES_CHANNEL = "messages";
export const MESSAGE_UPDATES_CHANNEL = "message-updates";
export const CALLS_CHANNEL = "calls";
export const REMINDERS_CHANNEL = "reminders";

/** Type of what the person or the app has planned. */
export const REMINDER = "reminder";

/** The phone remembers the task by this name: another one would leave it without. */
export const NOTIFICATION_TASK = "brevanost.notifications";

/** In the language of now: the phone keeps the words until the next start. */
export function notificationKinds(): NotificationKinds {
  const field = { placeholder: t("Message"), send: t("Send") };
  const read = { action: ACTION_READ, title: t("Mark as read") };
  return {
    task: NOTIFICATION_TASK,
    isShownInFront,
    categories: {
      [MESSAGE_CATEGORY]: [{ action: ACTION_REPLY, title: t("Reply"), field }, read],
      [READ_ONLY_CATEGORY]: [read],
      [MISSED_CALL_CATEGORY]: [
        { action: ACTION_CALL_BACK, title: t("Call back"), opensApp: true },
        { action: ACTION_REPLY, title: t("Message"), field },
      ],
    },
    channels: [
      { id: MESSAGES_CHANNEL, name: t("Messages"), importance: "max", vibration: [0, 250, 250, 250] },
      {
        id: MESSAGE_UPDATES_CHANNEL,
        name: t("Message updates"),
        description: t("A notification shown again without a message that was deleted or ran out"),
        importance: "low",
        isSilent: true,
      },
      {
        id: CALLS_CHANNEL,
        name: t("Calls"),
        description: t("Incoming voice and video calls"),
        importance: "max",
        vibration: [0, 600, 400, 600, 400, 600],
        rings: true,
      },
      {
        id: RINGING_CHANNEL,
        name: t("Incoming calls"),
        description: t("Rings for voice and video calls"),
        importance: "max",
        vibration: [0, 600, 400, 600, 400, 600],
        rings: true,
        sound: "ringtone.wav",
      },
      { id: ONGOING_CHANNEL, name: t("Ongoing calls"), importance: "low", isSilent: true },
      { id: REMINDERS_CHANNEL, name: t("Reminders and birthdays"), importance: "high" },
    ],
  };
}

/** The screen already shows a call that comes in, and the new messages of the chat that is open on it. */
const isShownInFront: NotificationKinds["isShownInFront"] = ({ title, body, data }) => {
  if (!title && !body) return false;
  const { conversationId, type } = fieldsOf(data) ?? {};
  if (type === "call" && conversationId && appState.current() === "active") return false;
  return type === REMINDER || !isActiveConversation(conversationId);
};
