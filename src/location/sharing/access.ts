import { t } from "../../foundation/i18n";
import { location } from "../../platform/location";
import { startBackgroundUpdates, stopBackgroundUpdates } from "./backgroundTask";
import { postCurrentPosition } from "./sendPosition";

export interface PermissionState {
  foreground: boolean;
  background: boolean;
  /** Whether the system would still ask for both. */
  canAskAgain: boolean;
}

/** How positions get out: by the system's task, by a watch while the app runs, or not at all. */
export type SharingMode = "off" | "watch" | "background";

export async function getPermissionState(): Promise<PermissionState> {
  const [foreground, background] = await Promise.all([location.access(), location.backgroundAccess()]);
  return {
    foreground: foreground.granted,
    background: background.granted,
    canAskAgain: foreground.canAskAgain && background.canAskAgain,
  };
}

export function describePermission({ foreground, background }: PermissionState): string {
  if (foreground && background) return t("Allowed always (updates in the background)");
  if (!foreground) return t("Not allowed");
  return location.worksInBackground
    ? t("Only while using the app: allow “all the time” in Settings")
    : t("Only while open");
}

/** Brings the system's updates in line with the shares of this device and what it allows. Never fails. */
export async function syncWithPreference(active: boolean): Promise<SharingMode> {
  try {
    if (!active) {
      await stopBackgroundUpdates();
      return "off";
    }
    const { foreground, background } = await getPermissionState();
    if (!foreground) return "off";
    if (!background) {
      await stopBackgroundUpdates();
      return "watch";
    }
    await startBackgroundUpdates();
    postCurrentPosition().catch(() => {}); // the task sends the next one
    return "background";
  } catch {
    return active ? "watch" : "off";
  }
}
