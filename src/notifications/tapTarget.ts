import { fieldsOf } from "./pushData";

type TapTarget = { chat: string; messageId?: string } | { path: string } | null;

const CHAT_PATH = /^\/chat\/([^/?#]+)(?:\?messageId=([^&#]+))?$/;

/** Where a tap on a notification leads. Paths are the app's own routes. */
export function tapTarget(data: unknown): TapTarget {
  const { path, conversationId } = fieldsOf(data) ?? {};
  if (typeof path === "string" && /^\/(?!\/)/.test(path)) {
    const [id, messageId] = (CHAT_PATH.exec(path) ?? []).slice(1).map(decoded);
    if (id) return { chat: id, ...(messageId && { messageId }) };
    if (id === undefined) return { path };
  }
  return typeof conversationId === "string" ? { chat: conversationId } : null;
}

/** Null for what no address can hold. */
function decoded(part: string | undefined): string | null | undefined {
  try {
    return part && decodeURIComponent(part);
  } catch {
    return null;
  }
}
