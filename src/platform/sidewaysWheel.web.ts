import type { ScrollSidewaysByWheel } from "./contracts";

export const scrollSidewaysByWheel: ScrollSidewaysByWheel = (scroller) => {
  const node = scroller.getScrollableNode() as HTMLElement;
  // A row that comes under the pointer while the page scrolls must not take the wheel from it.
  let isMeant = false;
  const move = ({ movementX, movementY }: PointerEvent) => {
    if (movementX !== 0 || movementY !== 0) isMeant = true;
  };
  const notePage = ({ target }: Event) => {
    if (target !== node) isMeant = false;
  };
  const turn = (event: WheelEvent) => {
    if (!isMeant || Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
    const before = node.scrollLeft;
    node.scrollLeft += event.deltaY;
    // At its end the row lets the page scroll on.
    if (node.scrollLeft !== before) event.preventDefault();
  };
  node.addEventListener("pointermove", move);
  node.addEventListener("wheel", turn, { passive: false });
  document.addEventListener("scroll", notePage, { capture: true, passive: true });
  return () => {
    node.removeEventListener("pointermove", move);
    node.removeEventListener("wheel", turn);
    document.removeEventListener("scroll", notePage, { capture: true });
  };
};
