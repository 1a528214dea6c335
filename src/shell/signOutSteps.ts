import { forgetKeys } from "../auth/keys/keySetup";
import { useBroadcastStore } from "../broadcast/broadcastStore";
import { resetDatabase } from "../db/connection";
import type { AppDatabase } from "../db/handle";
import { forgetCrashReports } from "../foundation/crashReports";
import { usePrefsStore } from "../foundation/prefs";
import { forgetSharing } from "../location/sharing/backgroundTask";
import { clearPassing } from "../media-pipeline/passingFiles";
import { clearOpened } from "../media-pipeline/sealedMedia";
import { clearDeviceFiles } from "../media-pipeline/staging";
import { clearNotifications } from "../notifications/clearing";
import { pictureCache } from "../platform/pictureCache";
import { stopEngine } from "../sync/connection";
import { useDraftStore } from "../sync/drafts";
import { usePresenceStore } from "../sync/presence";
import { useMessageExtras } from "../voice/messageExtras";
import { clearLocalData } from "./clearLocalData";

/** In this order: what still writes stops before its data goes. */
export const SIGN_OUT_STEPS = {
  forgetCrashReports,
  stopEngine,
  resetDrafts: () => useDraftStore.getState().reset(),
  resetPrefs: () => usePrefsStore.getState().reset(),
  resetBroadcasts: () => useBroadcastStore.getState().reset(),
  resetPresence: () => usePresenceStore.getState().reset(),
  resetMessageExtras: () => useMessageExtras.getState().reset(),
  clearLocalData: (db: AppDatabase) => {
    try {
      clearLocalData(db);
    } catch {
      // To delete all rows takes as much free space as they fill. A new file takes none, and costs only the language.
      const failure = resetDatabase();
      if (failure) throw failure;
    }
  },
  forgetKeys: () => {
    forgetKeys().catch(() => {}); // the next start without an account tries again
  },
  clearOpened,
  clearDeviceFiles,
  clearPassing: () => clearPassing(),
  clearPictures: () => {
    pictureCache.clear().catch(() => {}); // the next start without an account tries again
  },
  forgetSharing: () => {
    forgetSharing().catch(() => {}); // the task ends itself, without a token
  },
  clearNotifications: () => void clearNotifications(),
};

/**
 * Leaves nothing of an account on the phone. Every step runs, whatever fails before it: keys and opened media must
 * not stay because the database is broken. The first failure is thrown afterwards.
 */
export function wipeAccount(db: AppDatabase) {
  const failures: unknown[] = [];
  for (const step of Object.values(SIGN_OUT_STEPS)) {
    try {
      step(db);
    } catch (error) {
      failures.push(error);
    }
  }
  if (failures.length > 0) throw failures[0];
}
