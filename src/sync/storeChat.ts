import { ourAnswer } from "../foundation/ourAnswer";
import type { ConversationView } from "../model/views";
import { maybeEngine } from "./engineInUse";

/** Stores what the service answered about a chat, unless the account that asked is no longer signed in. */
export function storeChat(answer: ConversationView, meId: string) {
  const view = ourAnswer(answer, "members");
  const engine = maybeEngine();
  if (engine?.meId === meId) engine.storeChat(view);
}

/** Calls back each time the service has said how the person keeps the chat. Answers how to stop that. */
export function watchChat(conversationId: string, onStored: () => void): () => void {
  const watchers = maybeEngine()?.account.chatWatchers;
  watchers?.set(conversationId, onStored);
  return () => void watchers?.delete(conversationId);
}
