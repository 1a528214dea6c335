import type { CallKind } from "../../model/enumerations";

/** One ring to show on the phone, outside of the app. */
export interface IncomingRing {
  callId: string;
  /** The call's id stands for a missing one. */
  ringId?: string;
  conversationId: string;
  kind: CallKind;
  callerName: string;
  /** Of a group. */
  conversationName: string | null;
}
