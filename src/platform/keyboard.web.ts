import type { Keyboard } from "./contracts";

/** Less than any keyboard, more than the address bar that slides away. */
const LEAST_KEYBOARD = 120;

/** Browsers lay the keyboard over the page and only shrink the part that is seen. */
export const keyboard: Keyboard = {
  onChange(listener) {
    const seen = window.visualViewport;
    if (!seen) return () => {};
    let known = 0;
    const measure = () => {
      // Zoomed in by hand, the part that is seen shrinks too.
      const hidden = seen.scale === 1 ? window.innerHeight - seen.height : 0;
      const covered = hidden >= LEAST_KEYBOARD ? hidden : 0;
      if (covered === known) return;
      known = covered;
      listener({ covered, duration: 0 });
    };
    seen.addEventListener("resize", measure);
    return () => seen.removeEventListener("resize", measure);
  },
};
