/*
 * Lets somebody into the call of a link and out again, with everything worked out from the link's
 * secret: the call's id, its conversation id and its key. Joining writes the call into the call
 * store as if the service had told of it, and leaving marks it as ended there and drops secret and
 * key.
 */
import { useAuthStore } from "../auth/authStore";
import { callLinkId, callLinkKey, callLinkUrl } from "../links/callLink";
import { linkCallId } from "../links/linkCallId";
import type { CallKind } from "../model/enumerations";
import { useCallStore } from "./callStore";
import { enterCall } from "./enterCall";
import { forgetLinkKey, installLinkKey } from "./keys/callKeyStore";

// The service tells nothing of the calls of links: whoever joins one notes it here.

const names = new Map<string, string | null>();
const secrets = new Map<string, Uint8Array>();

/**
 * Nothing is noted until `enterCall` runs `join`. The key goes in before the call, so `callKey`
 * has an answer when the store's listeners hear of it.
 */
export async function joinLinkCall(secret: Uint8Array, kind: CallKind, name: string | null) {
  const callId = callLinkId(secret);
  const conversationId = linkCallId(callId);
  const join = async () => {
    names.set(conversationId, name);
    secrets.set(conversationId, secret);
    installLinkKey(callId, callLinkKey(secret));
    const meId = useAuthStore.getState().me?.id ?? "";
    const now = new Date().toISOString();
    useCallStore.getState().apply({
      ...{ conversationId, callId, kind, state: "active", startedBy: meId, startedAt: now, answeredAt: now },
      ...{ participants: [meId], ringing: [], e2ee: { on: true, waitingFor: [] } },
    });
  };
  await enterCall({ conversationId, callId, kind, join });
}

/**
 * The secret goes even if the store knows no such call, and `linkCallUrl` gives null from then on.
 * The name stays.
 */
export function leaveLinkCall(conversationId: string) {
  secrets.delete(conversationId);
  const { byConversation, apply } = useCallStore.getState();
  const call = byConversation.get(conversationId);
  if (!call) return;
  apply({ ...call, state: "ended", participants: [], ringing: [] });
  forgetLinkKey(call.callId);
}

/**
 * Null both for a call without a name and for one that was never joined here.
 */
export function linkCallName(conversationId: string): string | null {
  return names.get(conversationId) ?? null;
}

/** To let others in. */
export function linkCallUrl(conversationId: string): string | null {
  const secret = secrets.get(conversationId);
  return secret ? callLinkUrl(secret) : null;
}
