/*
 * Tells from the document whether the page is shown, and from the window whether it has the focus.
 * The two differ: a page beside another window can be visible, so "active", without being looked
 * at.
 */
import type { AppState } from "./contracts";

export const appState: AppState = {
  current: currentPhase,
  onChange(listener) {
    // Kept under a name because removal needs the same function.
    const tell = () => listener(currentPhase());
    document.addEventListener("visibilitychange", tell);
    return () => document.removeEventListener("visibilitychange", tell);
  },
  isLooking: () => document.hasFocus(),
  onLooking(listener) {
    const focus = () => listener(true);
    const blur = () => listener(false);
    window.addEventListener("focus", focus);
    window.addEventListener("blur", blur);
    return () => {
      window.removeEventListener("focus", focus);
      window.removeEventListener("blur", blur);
    };
  },
  losesNetworkInBackground: false,
};

function currentPhase() {
  return document.visibilityState === "visible" ? "active" : "background";
}
