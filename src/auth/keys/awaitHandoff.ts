import type { KeyPair } from "../../crypto/primitives";
import { api } from "../../foundation/endpoints";
import { openHandoff } from "./handoffCodes";
import { KeySetupError } from "./KeySetupError";
import { restoreEncryptionFrom } from "./keySetup";

const POLL_MS = 2000;

interface HandoffEvents {
  /** Keys came from the phone with this name, and are being restored. */
  onReceived(fromDeviceName: string): void;
  /** Another hand-off may still come. */
  onFailed(error: unknown): void;
  onRestored(): void;
}

/**
 * Waits for keys sealed to this device and this key pair, then restores the account from them. Answers how to stop
 * waiting; a restore under way then ends without a word.
 */
export function awaitHandoff(deviceId: string, own: KeyPair, events: HandoffEvents): () => void {
  let hasStopped = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const poll = async () => {
    const handoff = await receive(deviceId, own);
    if (hasStopped) return;
    if (handoff) {
      events.onReceived(handoff.fromDeviceName);
      const failure = await restore(handoff.entropy);
      if (hasStopped) return;
      if (!failure) return events.onRestored();
      events.onFailed(failure.error);
    }
    timer = setTimeout(poll, POLL_MS);
  };

  void poll();
  return () => {
    hasStopped = true;
    clearTimeout(timer);
  };
}

/** Null when none is there, or only one made for an earlier code. */
async function receive(deviceId: string, own: KeyPair) {
  try {
    const { handoff } = await api.keys.handoff();
    if (!handoff) return null;
    return { entropy: openHandoff(handoff.sealed, own, deviceId), fromDeviceName: handoff.fromDeviceName };
  } catch {
    return null; // asked again soon
  }
}

/** Null when it went well. Either way the hand-off is used up. */
async function restore(entropy: Uint8Array): Promise<{ error: unknown } | null> {
  try {
    await restoreEncryptionFrom(entropy);
  } catch (error) {
    const isSignedOut = error instanceof KeySetupError && error.code === "signed-out";
    if (!isSignedOut) clearHandoff();
    return { error };
  }
  clearHandoff();
  return null;
}

function clearHandoff() {
  api.keys.clearHandoff().catch(() => {}); // the next one takes its place
}
