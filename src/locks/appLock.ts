import { useLayoutEffect } from "react";
import { create } from "zustand";
import { t, tn } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { appState } from "../platform/appState";
import type { AppPhase } from "../platform/contracts";
import { deviceLock } from "../platform/deviceLock";
import { holdScreenCapture } from "./capture";

/** In seconds. */
export const LOCK_DELAYS = [0, 60, 300, 900, 3600];

interface LockStore {
  /** Only `unlock` ends it. */
  locked: boolean;
  /** Nothing of the app can be seen. Always true while it is locked. */
  covered: boolean;
  /** The phone asks for its owner. Of what it tells the app meanwhile, nothing counts as leaving. */
  authenticating: boolean;
  lock(): void;
  unlock(): void;
  cover(): void;
  uncover(): void;
  setAuthenticating(authenticating: boolean): void;
}

export const useLockStore = create<LockStore>()((set) => ({
  locked: false,
  covered: false,
  authenticating: false,
  lock: () => set({ locked: true, covered: true }),
  unlock: () => set({ locked: false, covered: false }),
  cover: () => set({ covered: true }),
  uncover: () => set(({ locked }) => ({ covered: locked })),
  setAuthenticating: (authenticating) => set({ authenticating }),
}));

export function formatLockDelay(seconds: number): string {
  if (seconds <= 0) return t("Immediately");
  if (seconds < 3600) return tn(Math.round(seconds / 60), "1 minute", "{count} minutes");
  return tn(Math.round(seconds / 3600), "1 hour", "{count} hours");
}

interface Return {
  enabled: boolean;
  lockAfterSeconds: number;
  /** In ms, like `now`. Null when the app was never in the background. */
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

/**
 * Asks the phone for its owner before a delicate step. A phone without a lock of its own lets everybody pass.
 * While it asks already, everybody else is refused.
 */
export async function confirmOwner(prompt: string): Promise<boolean> {
  const { authenticating, setAuthenticating } = useLockStore.getState();
  if (authenticating) return false;
  setAuthenticating(true);
  try {
    return !(await deviceLock.isSetUp()) || (await deviceLock.authenticate(prompt, t("Cancel")));
  } catch {
    return false;
  } finally {
    setAuthenticating(false);
  }
}

/** Before the first paint: what is behind the lock must not flash up. */
export function useAppLock() {
  useLayoutEffect(startAppLock, []);
}

/** Locks at once when the person wants a lock, and from then on as they leave and return. Answers how to stop. */
export function startAppLock(): () => void {
  const { lock, unlock, cover, uncover } = useLockStore.getState();
  let backgroundedAt: number | null = null;
  let allowCapture: (() => void) | null = null;

  const lockAndAsk = () => {
    lock();
    void unlockWithDevice();
  };

  const follow = (phase: AppPhase) => {
    if (phase === "active") {
      allowCapture?.();
      allowCapture = null;
    }
    const { appLock: enabled, lockAfterSeconds } = usePrefsStore.getState();
    if (!enabled || useLockStore.getState().authenticating) return;

    if (phase !== "active") {
      cover();
      if (phase === "inactive") return;
      backgroundedAt = Date.now();
      // Android draws nothing more from here on, so its picture for the recent apps may still lack the cover.
      allowCapture ??= holdScreenCapture();
      return;
    }
    const isDue = shouldLock({ enabled, lockAfterSeconds, backgroundedAt, now: Date.now() });
    backgroundedAt = null;
    if (isDue) lockAndAsk();
    else uncover();
  };

  if (usePrefsStore.getState().appLock) lockAndAsk();
  else unlock();
  const stopFollowing = appState.onChange(follow);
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
