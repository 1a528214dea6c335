import { useIncomingRing } from "../calls/incomingRing";
import { useCallSession } from "../calls/session/callSession";
import { TapPause } from "../ui/TapPause";

/**
 * Below "End" may lie somebody in the list of calls: who taps it twice, or as the others hang up, would call them.
 * Whoever taps "Decline" as it stops ringing would press what lies below that.
 */
export function CallPagePause() {
  const onScreen = useCallSession((store) => store.onScreen);
  const ringing = useIncomingRing(({ ring }) => ring?.callId);
  return <TapPause order={`${onScreen} ${ringing}`} />;
}
