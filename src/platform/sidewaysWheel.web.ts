import type { ScrollSidewaysByWheel } from "./contracts";

export const scrollSidewaysByWheel: ScrollSidewaysByWheel = (scroller) => {
  const node = scroller.getScrollableNode() as HTMLElement;
  const turn = (event: WheelEvent) => {
    if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return;
    const before = node.scrollLeft;
    node.scrollLeft += event.deltaY;
    // At its end the row lets the page scroll on.
    if (node.scrollLeft !== before) event.preventDefault();
  };
  node.addEventListener("wheel", turn, { passive: false });
  return () => node.removeEventListener("wheel", turn);
};
