/**
 * A finger holds a row, a sheet comes up under it, and the browser takes the release for a tap on whatever lies there
 * now. Phones keep a touch with the element where it began.
 */
export function ignoreReleasesElsewhere() {
  let touched: Node | null = null;
  window.addEventListener(
    "pointerdown",
    ({ pointerType, target }) => {
      touched = pointerType === "touch" && target instanceof Node ? target : null;
    },
    true,
  );
  window.addEventListener(
    "click",
    (event) => {
      const { target, detail } = event;
      const isFromPointer = detail > 0;
      if (!isFromPointer || !touched?.isConnected || !(target instanceof Node)) return;
      if (target.contains(touched) || touched.contains(target)) return;
      event.stopPropagation();
      event.preventDefault();
    },
    true,
  );
}
