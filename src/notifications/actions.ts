import { db } from "../db/connection";
import { apiFetch } from "../foundation/api";
import { t } from "../foundation/i18n";
import { loadApiUrl } from "../foundation/serverAddress";
import type { NotificationResponse } from "../platform/notificationContract";
import { notifications } from "../platform/notifications";
import { useDraftStore } from "../sync/drafts";
import type { SyncEngine } from "../sync/engine";
import { maybeEngine } from "../sync/engineInUse";
import { hasQueuedSend } from "../sync/outgoing/enqueueSend";
import { SendError } from "../sync/send";
import { ownSignIn } from "./accounts";
import { MESSAGES_CHANNEL } from "./kinds";
import { fieldsOf } from "./pushData";
import { recentNames } from "./recentNames";
import { handleNotificationResponse } from "./responses";
import { dismissWhere } from "./sealedNotifications";
import { AnswerError, sendAnswer } from "./sendAnswer";

/** Carries out what a button of a notification asks for, with or without a running app. */
export function runNotificationAction(response: NotificationResponse, engine: SyncEngine | null) {
  return handleNotificationResponse(response, {
    engine,
    async signIn() {
      await loadApiUrl(); // or the token would go to the default server
      const signIn = await ownSignIn();
      return signIn.state === "present" ? { ...signIn, userId: signIn.me.id } : null;
    },
    post: (path, body, token) => apiFetch(path, { method: "POST", body, token }),
    send: (answer) => sendAnswer(answer, engine),
    dismiss: notifications.dismiss,
    handled: handledResponses(),
    async notifyFailed(conversationId, to, text, error) {
      const isInChat = error instanceof AnswerError;
      const isOwn = to === null || to === (await ownId());
      try {
        if (isOwn && !isInChat && !isClosed(error)) keepAsDraft(conversationId, text);
      } finally {
        await notifyReplyFailed(conversationId, to, error); // on a full disk, too
      }
    },
  });
}

const HANDLED = "notifications:handled";
const MAX_HANDLED = 50;

function handledResponses() {
  return recentNames(db, HANDLED, MAX_HANDLED);
}

/** A later failure in the same chat takes its place. */
function notifyReplyFailed(conversationId: string, to: string | null, error: unknown) {
  return notifications.show(`reply-failed-${conversationId}`, {
    title: t("Couldn't send your reply"),
    body: adviceFor(error),
    data: {
      conversationId,
      isDiscreet: true,
      ...(to && { to }),
      ...(isWaiting(error) && { waitingId: error.messageId }),
    },
    channel: MESSAGES_CHANNEL,
  });
}

function adviceFor(error: unknown): string {
  if (isClosed(error)) return ""; // the chat tells why, in words that may not be for a locked screen
  if (isWaiting(error)) return t("Could not reach the server. Check your connection.");
  return t("Tap to open the chat and send it again.");
}

/** Nothing can be written there, and there is no field for a draft. */
function isClosed(error: unknown) {
  return error instanceof SendError && error.code === "closed";
}

function isWaiting(error: unknown): error is AnswerError {
  return error instanceof AnswerError && error.code === "waiting";
}

/** Once an answer has found its way, nothing says any more that it didn't. */
export function dismissDelivered() {
  return dismissWhere((data) => {
    const { waitingId } = fieldsOf(data) ?? {};
    return typeof waitingId === "string" && !hasQueuedSend(db, waitingId);
  }, notifications);
}

/** So that nobody has to write it again. */
function keepAsDraft(conversationId: string, text: string) {
  const drafts = useDraftStore.getState();
  if (!maybeEngine()) drafts.hydrate(db); // an engine has done it, and more may have been written since
  const draft = useDraftStore.getState().byConversation[conversationId] ?? { text: "", replyToId: null };
  drafts.set(conversationId, { ...draft, text: [draft.text, text].filter(Boolean).join("\n") });
  drafts.flush();
}

async function ownId() {
  const signIn = await ownSignIn();
  return signIn.state === "present" ? signIn.me.id : null;
}
