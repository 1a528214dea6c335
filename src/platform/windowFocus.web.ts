import { UIManager } from "react-native";

// A window that closes gives the focus back to what had it before. By then that may be far out of sight, and the list
// around it must not scroll there.
Object.assign(UIManager, {
  focus(element: HTMLElement) {
    if (element.tabIndex < 0) element.tabIndex = -1; // or it would take no focus
    element.focus({ preventScroll: true });
  },
});
