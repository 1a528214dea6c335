import type { CallState } from "../model/callState";
import type { CallKind } from "../model/enumerations";

/**
 * What this person has agreed to with "Voice call", "Accept" or "Join". Whatever films, records or connects goes by it
 * alone. `CallState` is the service's word: it only says who is there, and whether it rings.
 */
export interface AgreedCall {
  /** Null until the service has named the call that begins here. Another id is another call. */
  callId: string | null;
  kind: CallKind;
  /** A camera was there when it was asked for. Without one, it stays off until the person turns it on. */
  hasCamera: boolean;
  /** Null until this phone has heard of the call. */
  isSealed: boolean | null;
}

/** The least that somebody can have agreed to. */
export const JUST_A_CALL: AgreedCall = { callId: null, kind: "voice", hasCamera: false, isSealed: null };

/** With what the first news of the call adds. Later news changes nothing. */
export function withFirstNews(agreed: AgreedCall, call: CallState, meId: string): AgreedCall {
  const { callId, isSealed } = agreed;
  if (callId !== null && isSealed !== null) return agreed;
  // What goes on in the chat may be the call before, or one that others have just begun.
  const isIt = callId === null ? call.participants.includes(meId) : call.callId === callId;
  if (!isIt) return agreed;
  return { ...agreed, callId: call.callId, isSealed: isSealed ?? call.e2ee?.on === true };
}
