import type { ConversationView } from "../model/views";
import { maybeEngine } from "./engineInUse";

/** Stores what the service answered about a chat, unless the account that asked is no longer signed in. */
export function storeChat(view: ConversationView, meId: string) {
  const engine = maybeEngine();
  if (engine?.meId === meId) engine.storeChat(view);
}
