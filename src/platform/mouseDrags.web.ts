/** In pixels: a hand is not perfectly still while it clicks. */
const SLOP = 10;

/**
 * While the mouse drags a sheet or swipes a row, gestures keep the pointer on the element where it went down, and the
 * browser takes the release for a click on that element. Fingers do not have this trouble.
 */
export function ignoreClicksAfterDrags() {
  let start: PointerEvent | null = null;
  window.addEventListener(
    "pointerdown",
    (event) => {
      start = event;
    },
    true,
  );
  window.addEventListener(
    "click",
    (event) => {
      const isFromPointer = event.detail > 0;
      if (!start || !isFromPointer) return;
      if (Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) <= SLOP) return;
      event.stopPropagation();
      event.preventDefault();
    },
    true,
  );
}
