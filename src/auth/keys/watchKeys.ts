import { useE2eeStore } from "../../crypto/e2eeStore";
import { useConnectionStore } from "../../sync/connectionStore";
import { areKeysChecked, checkKeys } from "./keyCheck";

/** A service whose keys are out of order may still hold the line. Each failure doubles the pause. */
const FIRST_PAUSE_MS = 5000;
const LONGEST_PAUSE_MS = 5 * 60_000;

/**
 * Checks the keys now, and again while the phone is connected until a check has come to its end. Answers how to stop.
 */
export function watchKeys(): () => void {
  let isOver = false;
  let pause = FIRST_PAUSE_MS;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const check = async () => {
    clearTimeout(timer);
    timer = undefined;
    await checkKeys().catch(() => {}); // the key gate offers another try, too
    const isPlanned = timer !== undefined; // by somebody who waited for the same check
    if (isPlanned || isOver || areKeysChecked() || useConnectionStore.getState().state !== "synced") return;
    timer = setTimeout(check, pause);
    pause = Math.min(2 * pause, LONGEST_PAUSE_MS);
  };

  const stopFollowing = useConnectionStore.subscribe(({ state }, before) => {
    if (state !== "synced" || before.state === "synced" || areKeysChecked()) return;
    pause = FIRST_PAUSE_MS;
    void check();
  });
  // The service shows other keys all of a sudden, perhaps only for a while.
  const stopWatching = useE2eeStore.subscribe(({ status }, before) => {
    if (before.status === "ready" && status === "restore") timer ??= setTimeout(check, pause);
  });
  void check();
  return () => {
    isOver = true;
    clearTimeout(timer);
    stopFollowing();
    stopWatching();
  };
}
