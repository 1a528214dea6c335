import { claimLocalData, mustWipe } from "../auth/accounts/dataOwner";
import { followLeavings } from "../auth/accounts/leaving";
import { setRunningServices } from "../auth/accounts/runningServices";
import { useAuthStore } from "../auth/authStore";
import { hangUpAny } from "../calls/callActions";
import { useCallStore } from "../calls/callStore";
import { uploadBackup } from "../crypto/core";
import { db } from "../db/connection";
import { keepEmptyingLog } from "../db/erasing";
import { stopBackgroundUpdates } from "../location/sharing/backgroundTask";
import { stopAllSharing } from "../location/sharing/liveSharing";
import { cameraChat } from "../media-edit/cameraChat";
import { clearPassing } from "../media-pipeline/passingFiles";
import { cancelStrayReminders, clearShownNotifications } from "../notifications/clearing";
import { setConnectionParts, startEngine, stopEngine } from "../sync/connection";
import { maybeEngine } from "../sync/engineInUse";
import { connectionParts } from "./connectionParts";
import { Keepers, Overlays } from "./keepers";
import { startAccount } from "./signInSteps";
import { wipeAccount } from "./signOutSteps";

keepEmptyingLog(db);
setConnectionParts(connectionParts);
setRunningServices({
  backUpKeys: uploadBackup,
  clearNotifications: clearShownNotifications,
  cancelStrayReminders,
  delivered() {
    const engine = maybeEngine();
    return engine ? new Promise((resolve) => engine.onceDelivered(resolve)) : Promise.resolve();
  },
  isInCall: () => useCallStore.getState().joinedConversationId !== null,
  leaveCall: hangUpAny,
  stopSharing: stopAllSharing,
  stopLocationUpdates: stopBackgroundUpdates,
  stopEngine,
  startEngine() {
    const { token, me } = useAuthStore.getState();
    if (token && me) startEngine({ token, meId: me.id });
  },
});
followLeavings();

/** What works for an account. Browsers load it apart: the first start shows its welcome without it. */
export const signedInApp = { Keepers, Overlays, follow };

/** Later, something may be on its way. */
let hasCleared = false;

/** After each sign-in and sign-out. Answers how to end what it started, or null when nobody is signed in. */
function follow(): (() => void) | null {
  const auth = useAuthStore.getState();
  if (!hasCleared) clearPassing({ exceptPicked: cameraChat() !== null });
  hasCleared = true;
  // Also before somebody else signs in: chats may have been kept for a person whose sign-in was unreadable.
  if (mustWipe(db, auth)) wipeAccount(db);
  if (auth.status !== "signedIn" || !auth.token || !auth.me) return null;
  claimLocalData(db, auth.me.id);
  return startAccount({ token: auth.token, meId: auth.me.id });
}
