import { isFilledText, isJsonObject } from "../model/json";

/** A message in a sealed chat, as the service pushes it. */
export interface SealedPush {
  /** The account that it is for; several can share a phone. */
  to: string | null;
  conversationId: string;
  messageId: string;
  senderId: string;
  kind: string;
  envelope: Record<string, unknown>;
  /** The message's number in its chat. */
  seq?: number;
  title?: string;
  senderName?: string;
  badge?: number;
}

/** What a push or a notification carries. It may come whole or in part as JSON text. */
export function fieldsOf(data: unknown): Record<string, unknown> | null {
  if (!isJsonObject(data)) return null;
  if (typeof data.dataString !== "string") return data;
  try {
    const more: unknown = JSON.parse(data.dataString);
    return isJsonObject(more) ? { ...data, ...more } : data;
  } catch {
    return data;
  }
}

/** The user id of the account that something is for. */
export function accountOf(data: unknown): string | null {
  const to = fieldsOf(data)?.to;
  return typeof to === "string" ? to : null;
}

export function sealedPushOf(data: unknown): SealedPush | null {
  const fields = fieldsOf(data);
  if (!fields || !isJsonObject(fields.envelope)) return null;
  const { conversationId, messageId, senderId, kind, envelope, seq, title, senderName, badge } = fields;
  if (
    !isFilledText(conversationId) ||
    !isFilledText(messageId) ||
    !isFilledText(senderId) ||
    !isFilledText(kind)
  )
    return null;
  return {
    ...{ to: accountOf(data), conversationId, messageId, senderId, kind, envelope },
    ...(typeof seq === "number" && { seq }),
    ...(isFilledText(title) && { title }),
    ...(isFilledText(senderName) && { senderName }),
    ...(typeof badge === "number" && { badge }),
  };
}

/** The message that a push takes back. */
export function goneMessageOf(data: unknown): string | null {
  const fields = fieldsOf(data);
  return fields?.type === "message.gone" && isFilledText(fields.messageId) ? fields.messageId : null;
}
