import type { CallLinkId } from "../model/calls";

const LINK_CALL = "link:";

/** Under which the call store keeps a link's call: it belongs to no chat. */
export function linkCallId(linkId: CallLinkId): string {
  return LINK_CALL + linkId;
}

export function isLinkCall(conversationId: string): boolean {
  return conversationId.startsWith(LINK_CALL);
}

export function linkOf(conversationId: string): CallLinkId | null {
  return isLinkCall(conversationId) ? conversationId.slice(LINK_CALL.length) : null;
}
