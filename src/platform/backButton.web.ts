import type { BackButton } from "./contracts";

/** On a computer the Escape key leads out of what is under way. */
export const backButton: BackButton = {
  hold(onPress) {
    if (!onPress) return () => {};
    const onKey = (event: KeyboardEvent) => {
      if (event.key === "Escape" && !event.defaultPrevented) onPress();
    };
    document.addEventListener("keydown", onKey);
    return () => document.removeEventListener("keydown", onKey);
  },
};
