import "./cellSurface.css";
import type { MouseEvent, PointerEvent } from "react";
import { ROW_FOCUS } from "../../../platform/RowKeys";
import { CELL_GAP, type CellSurfaceProps } from "./cellLook";

const HOLD_MS = 500;
// The arrow keys look for it.
const BUTTON = { ...ROW_FOCUS, role: "button", "data-sticker-cell": "" };

/** By hand: hundreds of the library's surfaces slow down scrolling. The right button and the menu key hold it, too. */
export function CellSurface({ size, label, hint, onPress, onHold, children }: CellSurfaceProps) {
  return (
    <button
      type="button"
      {...BUTTON}
      aria-label={label}
      aria-description={hint}
      onPointerDown={(event) => watchHold(event, onHold)}
      onClick={onPress}
      onContextMenu={(event) => {
        event.preventDefault();
        if (!isByFinger(event)) onHold();
      }}
      style={{ height: size, padding: CELL_GAP, width: size }}
    >
      {children}
    </button>
  );
}

function watchHold({ button }: PointerEvent, onHold: () => void) {
  if (button !== 0) return;
  const ending = new AbortController();
  const timer = setTimeout(() => {
    ending.abort();
    ignoreRelease();
    onHold();
  }, HOLD_MS);
  const end = () => {
    ending.abort();
    clearTimeout(timer);
  };
  // A finger that scrolls cancels it.
  for (const event of ["pointerup", "pointercancel"]) {
    window.addEventListener(event, end, { signal: ending.signal });
  }
}

/** It would press whatever lies there by then: a new favorite moves all other stickers. */
function ignoreRelease() {
  const waiting = new AbortController();
  const options = { capture: true, signal: waiting.signal };
  const ignore = (event: Event) => {
    event.stopPropagation();
    waiting.abort();
  };
  window.addEventListener("click", ignore, options);
  for (const event of ["pointerdown", "keydown"]) {
    window.addEventListener(event, () => waiting.abort(), options);
  }
}

/** Some browsers ask for a menu when a finger holds on: that is noticed already. */
function isByFinger({ nativeEvent }: MouseEvent): boolean {
  return nativeEvent instanceof globalThis.PointerEvent && nativeEvent.pointerType === "touch";
}
