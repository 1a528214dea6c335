import type { PickedMedia } from "../media-pipeline/pickedMedia";
import { editorSessions } from "./editorSessions";

/** Photos and videos on their way into a chat, while the person looks them over. */
export interface ComposeSession {
  id: string;
  conversationId: string;
  items: readonly PickedMedia[];
  replyToId: string | null;
}

const sessions = editorSessions<ComposeSession>("/media/compose");

/** Answers whether something was sent. */
export async function openMediaComposer(
  conversationId: string,
  items: readonly PickedMedia[],
  { replyToId = null }: { replyToId?: string | null } = {},
): Promise<boolean> {
  return items.length > 0 && sessions.open({ conversationId, items, replyToId });
}

export const composeSession = sessions.find;
export const closeComposeSession = sessions.close;
