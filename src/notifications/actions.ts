import { db } from "../db/connection";
import { apiFetch } from "../foundation/api";
import { t } from "../foundation/i18n";
import { loadApiUrl } from "../foundation/serverAddress";
import type { NotificationResponse } from "../platform/notificationContract";
import { notifications } from "../platform/notifications";
import { useDraftStore } from "../sync/drafts";
import type { SyncEngine } from "../sync/engine";
import { ownSignIn } from "./accounts";
import { MESSAGES_CHANNEL } from "./kinds";
import { recentNames } from "./recentNames";
import { handleNotificationResponse } from "./responses";
import { sealReply } from "./sealReply";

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
    seal: sealReply,
    dismiss: notifications.dismiss,
    handled: handledResponses(),
    async notifyFailed(conversationId, to, text) {
      if (to === null || to === (await ownId())) keepAsDraft(conversationId, text, engine !== null);
      await notifyReplyFailed(conversationId, to);
    },
  });
}

const HANDLED = "notifications:handled";
const MAX_HANDLED = 50;

function handledResponses() {
  return recentNames(db, HANDLED, MAX_HANDLED);
}

/** A later failure in the same chat takes its place. */
function notifyReplyFailed(conversationId: string, to: string | null) {
  return notifications.show(`reply-failed-${conversationId}`, {
    title: t("Couldn't send your reply"),
    body: t("Tap to open the chat and send it again."),
    data: { conversationId, isDiscreet: true, ...(to && { to }) },
    channel: MESSAGES_CHANNEL,
  });
}

/** So that nobody has to write it again. */
function keepAsDraft(conversationId: string, text: string, isAppOpen: boolean) {
  const drafts = useDraftStore.getState();
  if (!isAppOpen) drafts.hydrate(db);
  const draft = useDraftStore.getState().byConversation[conversationId] ?? { text: "", replyToId: null };
  drafts.set(conversationId, { ...draft, text: [draft.text, text].filter(Boolean).join("\n") });
  drafts.flush();
}

async function ownId() {
  const signIn = await ownSignIn();
  return signIn.state === "present" ? signIn.me.id : null;
}
