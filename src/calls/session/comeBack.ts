import type { ReconnectPolicy } from "livekit-client";

/** Who is gone for longer is out of the call. */
const WITHIN_MS = 30_000;

/**
 * The way back into the media room. By itself the library would pause too long between tries, and count them: it takes
 * two to get in once the room has given up on somebody.
 */
export const comeBack: ReconnectPolicy = {
  nextRetryDelayInMs({ elapsedMs, retryCount }) {
    if (elapsedMs > WITHIN_MS) return null;
    return Math.min(retryCount * 300, 900) + Math.random() * 500; // so that not all come at once
  },
};
