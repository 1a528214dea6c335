import { useLayoutEffect, useRef } from "react";

/**
 * Whoever comes back to a screen goes on where they left it. Without this the focus is nowhere, and keyboards and
 * screen readers begin at the top of the page again.
 */
export function useFocusReturn(isShown: boolean) {
  const left = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (!isShown) return;
    // Once the other screen is gone, and with it what had the focus there.
    const frame = requestAnimationFrame(() => {
      const isFree = !document.activeElement || document.activeElement === document.body;
      if (isFree && left.current instanceof HTMLElement) left.current.focus({ preventScroll: true });
    });
    return () => {
      cancelAnimationFrame(frame);
      left.current = document.activeElement;
    };
  }, [isShown]);
}
