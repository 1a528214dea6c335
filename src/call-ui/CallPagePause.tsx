import { useCallSession } from "../calls/session/callSession";
import { TapPause } from "../ui/TapPause";

/** Below "End" may lie somebody in the list of calls: who taps it twice, or as the others hang up, would call them. */
export function CallPagePause() {
  const onScreen = useCallSession((store) => store.onScreen);
  return <TapPause order={onScreen ?? ""} />;
}
