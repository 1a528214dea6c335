import { create } from "zustand";
import type { CallState } from "../model/callState";
import { useCallScreenOpening } from "./callScreens";
import { useCallStore } from "./callStore";

interface IncomingRing {
  /** The call that rings in the app. */
  ring: CallState | null;
  /** The last one that was accepted here. */
  accepted: CallState | null;
}

/** The sheet of a call stands in several windows at once, and shows the same in each. */
export const useIncomingRing = create<IncomingRing>()(() => ({ ring: null, accepted: null }));

/** What the sheet shows: the call that rings, or the accepted one until its page is there. */
export function useSheetCall() {
  const { ring, accepted } = useIncomingRing();
  const acceptedId = accepted?.conversationId ?? "";
  const isJoined = useCallStore((store) => store.joinedConversationId === acceptedId);
  const isOpening = useCallScreenOpening(acceptedId);
  const held = accepted && isJoined && isOpening ? accepted : null;
  return {
    call: ring ?? held,
    answered: ring === null && held !== null,
    answer: () => useIncomingRing.setState({ accepted: ring }),
  };
}
