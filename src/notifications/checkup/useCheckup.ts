import { useCallback, useEffect, useState } from "react";
import { appState } from "../../platform/appState";
import { notificationSettings } from "../../platform/notificationSettings";
import { androidChecks, CHECKED_CHANNELS, type CheckItem } from "./androidChecks";

/** Empty where the phone doesn't tell anything. */
export async function runCheckup(): Promise<CheckItem[]> {
  const health = await notificationSettings.read?.(CHECKED_CHANNELS);
  return health ? androidChecks(health) : [];
}

/** Checked anew at each return to the app: the person may have been in the phone's settings. */
export function useCheckup() {
  /** Null until the first result. */
  const [checks, setChecks] = useState<CheckItem[] | null>(null);
  const recheck = useCallback(() => {
    runCheckup().then(setChecks, () => setChecks([]));
  }, []);
  useEffect(() => {
    recheck();
    return appState.onChange((phase) => {
      if (phase === "active") recheck();
    });
  }, [recheck]);
  return { checks, recheck };
}
