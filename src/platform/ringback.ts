import { callDevice } from "./callDevice";

/** What the caller hears while it rings, from wherever the call will be heard. */
export const ringback = {
  // The Android project brings the sound along.
  start: () => callDevice().startRingback("_BUNDLE_"),
  stop: () => callDevice().stopRingback(),
};
