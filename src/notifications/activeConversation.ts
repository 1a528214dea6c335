import { appState } from "../platform/appState";
import { notifications } from "../platform/notifications";
import { fieldsOf } from "./pushData";

let active: string | null = null;

/** Whether the person has this chat before them. */
export function isActiveConversation(conversationId: unknown): boolean {
  return appState.current() === "active" && active !== null && active === conversationId;
}

/** Answers how to end it. The next chat may have come to the front before. */
export function setActiveConversation(conversationId: string): () => void {
  active = conversationId;
  if (notifications.goWhenRead) clearChatNotifications(conversationId).catch(() => {});
  return () => {
    if (active === conversationId) active = null;
  };
}

async function clearChatNotifications(conversationId: string) {
  for (const { id, data } of await notifications.shown()) {
    if (fieldsOf(data)?.conversationId === conversationId) await notifications.dismiss(id);
  }
}
