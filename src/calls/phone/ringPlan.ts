import type { CallState } from "../../model/callState";
import type { Calls } from "../callStore";

type RingStep =
  | { type: "ended"; callId: string; reason: "remote" | "unanswered" }
  | { type: "active"; callId: string }
  | { type: "incoming"; call: CallState };

interface Situation {
  meId: string;
  joinedConversationId: string | null;
  appActive: boolean;
}

/** What the phone has to be told after calls have changed. */
export function planFromStates(
  before: Calls,
  now: Calls,
  { meId, joinedConversationId, appActive }: Situation,
): RingStep[] {
  const calls = [...now.values()];
  const isGone = ({ callId }: CallState) => !calls.some((call) => call.callId === callId);
  const ended = [...before.values()].filter(isGone).map(({ callId, conversationId, ringing }): RingStep => {
    const wasMissed = conversationId !== joinedConversationId && ringing.includes(meId);
    return { type: "ended", callId, reason: wasMissed ? "unanswered" : "remote" };
  });
  const going = calls.flatMap((call): RingStep[] => {
    const { callId, conversationId, state, ringing } = call;
    if (conversationId === joinedConversationId && state === "active") return [{ type: "active", callId }];
    const rings = joinedConversationId === null && ringing.includes(meId) && !appActive;
    return rings ? [{ type: "incoming", call }] : [];
  });
  return [...ended, ...going];
}

/** Of the calls that ring here, those that don't ring this person any more. Without a fresh snapshot, an unknown one may still come. */
export function ringsToStop(
  ringingIds: readonly string[],
  calls: readonly CallState[],
  { meId, snapshot }: { meId: string; snapshot: boolean },
): string[] {
  return ringingIds.filter((id) => {
    const call = calls.find(({ callId }) => callId.toLowerCase() === id.toLowerCase());
    return call ? !call.ringing.includes(meId) : snapshot;
  });
}
