import { useEffect } from "react";
import { DOUBLE_TAP_MS, lastTap, noteTap, SAME_PLACE } from "./lastTap";

window.addEventListener("pointerup", ({ button, x, y }) => button === 0 && noteTap({ x, y }), true);

/** What opens somewhere else is not concerned, so no view has to know of this. */
export function useSecondTaps(isOpen = true) {
  useEffect(() => (isOpen ? coverLastTap() : undefined), [isOpen]);
  return {};
}

/** With something that takes the tap, and shows test tools that they have to wait. */
function coverLastTap() {
  const place = lastTap();
  if (!place) return;
  const cover = document.createElement("div");
  Object.assign(cover.style, {
    borderRadius: "50%",
    height: `${2 * SAME_PLACE}px`,
    left: `${place.x - SAME_PLACE}px`,
    position: "fixed",
    top: `${place.y - SAME_PLACE}px`,
    width: `${2 * SAME_PLACE}px`,
    zIndex: String(2 ** 31 - 1),
  });
  cover.onmousedown = (press) => press.preventDefault(); // or a field would lose the focus, and a phone its keyboard
  document.body.append(cover);
  const timer = setTimeout(() => cover.remove(), DOUBLE_TAP_MS);
  return () => {
    clearTimeout(timer);
    cover.remove();
  };
}
