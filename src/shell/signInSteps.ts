import { watchKeys } from "../auth/keys/watchKeys";
import { hangUpAny } from "../calls/callActions";
import { bindNativeCalls } from "../calls/phone/bindNativeCalls";
import { sendCrashReports } from "../foundation/crashReports";
import { appState } from "../platform/appState";
import { startEngine, stopEngine } from "../sync/connection";

/** Everything that works for the signed-in account. Answers how to end it. */
export function startAccount(account: { token: string; meId: string }): () => void {
  startEngine(account);
  const stopRings = bindNativeCalls();
  const stopKeys = watchKeys();
  void sendCrashReports();
  const stopWatching = appState.onChange((phase) => {
    if (phase === "active") void sendCrashReports();
  });
  return () => {
    void hangUpAny(); // the app can be swiped away during a call
    stopWatching();
    stopKeys();
    stopRings();
    stopEngine();
  };
}
