import type { MediaRef } from "../db/contentMedia";
import { openFile, type SealedBlob } from "../media-pipeline/sealedMedia";
import { appState } from "../platform/appState";

export interface Opened {
  /** Of the plain copy. */
  uri: string | null;
  /** The last try did; there may be another. */
  failed: boolean;
}

const RETRY_DELAYS_MS = [3000, 10_000, 30_000];

/**
 * Opens a file, again after each failure until the delays are used up, and whenever the person comes back to
 * the app. Answers how to give up.
 */
export function keepOpening(
  blob: SealedBlob | MediaRef,
  onResult: (opened: Opened) => void,
  open = openFile,
): () => void {
  let isRunning = false;
  let isOver = false;
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const attempt = async () => {
    if (isRunning || isOver) return;
    isRunning = true;
    clearTimeout(retry);
    const uri = await open(blob).catch(() => null);
    isRunning = false;
    if (isOver) return;
    onResult({ uri, failed: uri === null });
    if (uri !== null) stop();
    else if (failures < RETRY_DELAYS_MS.length) retry = setTimeout(attempt, RETRY_DELAYS_MS[failures++]);
  };
  const unwatch = appState.onChange((phase) => {
    if (phase === "active") void attempt();
  });
  const stop = () => {
    isOver = true;
    clearTimeout(retry);
    unwatch();
  };

  void attempt();
  return stop;
}
