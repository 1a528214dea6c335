import { createTapRule, type Tap } from "./tapRule";

/** In pixels: a hand is not perfectly still while it clicks. */
const MOUSE_SLOP = 10;

const taps = createTapRule(liesThere);

/** Whether it is meant for what lies there now. */
export function isMeant(event: MouseEvent): boolean {
  return taps.counts(tapOf(event));
}

/**
 * Browsers take every release for a click on whatever lies there now: where somebody taps twice, where a sheet has come
 * up under a finger that holds a row, and where the mouse has dragged something. Phones keep a touch with the element
 * where it began.
 */
export function ignoreStrayClicks() {
  let down: Tap<Element> | null = null;
  window.addEventListener(
    "pointerdown",
    (event) => {
      down = isMeant(event) ? tapOf(event) : null;
      if (down) return;
      event.stopPropagation(); // some buttons are held, and wait for no click
      event.preventDefault(); // a field would lose the focus, and a phone its keyboard
    },
    true,
  );
  window.addEventListener("pointercancel", taps.forget, true);
  window.addEventListener(
    "click",
    (event) => {
      const isFromPointer = event.detail > 0;
      if (!isFromPointer) return;
      const up = tapOf(event);
      // Browsers move a finger's click into the button beside it.
      const slop = event.pointerType === "mouse" ? MOUSE_SLOP : Number.POSITIVE_INFINITY;
      if (down && Math.hypot(up.x - down.x, up.y - down.y) <= slop && liesThere(down, up)) return;
      event.stopPropagation();
      event.preventDefault();
    },
    true,
  );
}

function tapOf({ clientX: x, clientY: y, timeStamp: at, target }: MouseEvent): Tap<Element> {
  const hit = target as Element;
  return { x, y, at, on: hit.closest("[tabindex]") ?? hit };
}

function liesThere({ x, y, on }: Tap<Element>, next: Tap<Element>): boolean {
  return on.contains(next.on) || on.contains(document.elementFromPoint(x, y));
}
