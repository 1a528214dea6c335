import type { ListKeyboard } from "./contracts";

export const listKeyboard: ListKeyboard = {
  // Its rows take the focus; the browser would make a stop of the empty list around them.
  props: { tabIndex: -1 },
  // Left to itself, the browser stops short of the end: heights further down are only estimated.
  watchHomeEnd(view, { onHome, onEnd }) {
    if (!(view instanceof HTMLElement)) return () => {};
    const onKey = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
      if (event.key === "Home") onHome();
      else if (event.key === "End") onEnd();
      else return;
      event.preventDefault();
    };
    view.addEventListener("keydown", onKey);
    return () => view.removeEventListener("keydown", onKey);
  },
};
