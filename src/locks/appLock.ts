import { useLayoutEffect } from "react";
import { t, tn } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { watchAbsence } from "./absence";
import { holdScreenCapture } from "./capture";
import { confirmOwner } from "./confirmOwner";
import { useLockStore } from "./lockStore";

/** In seconds. */
export const LOCK_DELAYS = [0, 60, 300, 900, 3600];

export function formatLockDelay(seconds: number): string {
  if (seconds <= 0) return t("Immediately");
  if (seconds < 3600) return tn(Math.round(seconds / 60), "1 minute", "{count} minutes");
  return tn(Math.round(seconds / 3600), "1 hour", "{count} hours");
}

interface Return {
  enabled: boolean;
  lockAfterSeconds: number;
  /** In ms, like `now`. Null when the person has not been away. */
  backgroundedAt: number | null;
  now: number;
}

export function shouldLock({ enabled, lockAfterSeconds, backgroundedAt, now }: Return): boolean {
  return enabled && backgroundedAt !== null && now - backgroundedAt >= lockAfterSeconds * 1000;
}

export async function unlockWithDevice(): Promise<boolean> {
  const isOwner = await confirmOwner(t("Unlock Tolvex"));
  if (isOwner) useLockStore.getState().unlock();
  return isOwner;
}

/** Before the first paint: what is behind the lock must not flash up. */
export function useAppLock() {
  useLayoutEffect(startAppLock, []);
}

/** Locks at once when the person wants a lock, and from then on as they leave and return. Answers how to stop. */
export function startAppLock(): () => void {
  const { lock, unlock, cover, uncover } = useLockStore.getState();
  let allowCapture: (() => void) | null = null;

  const lockAndAsk = () => {
    lock();
    void unlockWithDevice();
  };

  if (usePrefsStore.getState().appLock) lockAndAsk();
  else unlock();
  const stopFollowing = watchAbsence({
    onHidden(phase) {
      if (!usePrefsStore.getState().appLock) return;
      cover();
      // Android draws nothing more from here on, so its picture for the recent apps may still lack the cover.
      if (phase === "background") allowCapture ??= holdScreenCapture();
    },
    onBack(backgroundedAt) {
      allowCapture?.();
      allowCapture = null;
      const { appLock: enabled, lockAfterSeconds } = usePrefsStore.getState();
      if (shouldLock({ enabled, lockAfterSeconds, backgroundedAt, now: Date.now() })) lockAndAsk();
      else uncover();
    },
  });
  // Turned on, it first counts when the person comes back; turned off, at once.
  const stopWatching = usePrefsStore.subscribe(({ appLock }, before) => {
    if (before.appLock && !appLock) unlock();
  });

  return () => {
    stopFollowing();
    stopWatching();
    allowCapture?.();
    unlock();
  };
}
