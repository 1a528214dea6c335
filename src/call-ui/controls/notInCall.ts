/*
 * Turns a chat's member ids into rows for the people who are not in its call, in the order of the
 * ids given.
 */
import { ringReached } from "../../calls/callActions";
import type { CallState } from "../../model/callState";
import type { AbsentPerson } from "./RingList";

/** The members of a chat who are missing in its call. */
export function notInCall(
  call: CallState,
  memberIds: readonly string[],
  meId: string,
): Pick<AbsentPerson, "id" | "status" | "calling">[] {
  const { participants, ringing, declined = [] } = call;
  return memberIds
    .filter((id) => id !== meId && !participants.includes(id))
    .map((id) => {
      const isRinging = ringing.includes(id);
      // Ringing is tested before declined, so somebody in both lists shows as ringing; whoever is
      // in neither is away.
      const status = isRinging ? "ringing" : declined.includes(id) ? "declined" : "away";
      return { id, status, calling: isRinging && !ringReached(call, id) };
    });
}
