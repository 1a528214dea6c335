import { useEffect } from "react";
import { usePrefsStore } from "../foundation/prefs";
import { screenCapture } from "../platform/screenCapture";

const CAPTURE_KEY = "tolvex";

let holds = 0;

/**
 * Keeps screenshots blank until the function that it answers is called. Many may ask at the same time: who lets
 * go must not lift the block that another one still needs.
 */
export function holdScreenCapture(): () => void {
  holds++;
  if (holds === 1) screenCapture.prevent(CAPTURE_KEY).catch(ignore);
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    holds--;
    if (holds === 0) screenCapture.allow(CAPTURE_KEY).catch(ignore);
  };
}

export function useScreenCaptureBlock(isOn = true) {
  useEffect(() => (isOn ? holdScreenCapture() : undefined), [isOn]);
}

/** The person's own wish, for the whole app. */
export function ScreenSecurity() {
  useScreenCaptureBlock(usePrefsStore((prefs) => prefs.blockScreenshots));
  return null;
}

/** The next change of the count asks the phone again. */
function ignore() {}
