import type { BackButton } from "./contracts";

/** The last one is asked, as on phones. */
const holders: object[] = [];

/** On a computer the Escape key leads out of what is under way. */
export const backButton: BackButton = {
  hold(onPress) {
    if (!onPress) return () => {};
    const holder = {};
    const onKey = (event: KeyboardEvent) => {
      if (event.key === "Escape" && !event.defaultPrevented && holders.at(-1) === holder) onPress();
    };
    holders.push(holder);
    document.addEventListener("keydown", onKey);
    return () => {
      holders.splice(holders.indexOf(holder), 1);
      document.removeEventListener("keydown", onKey);
    };
  },
};
