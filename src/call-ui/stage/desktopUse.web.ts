import { useEffect, useEffectEvent, useState } from "react";
import { isMeant } from "../../platform/strayClicks.web";

/** Whether the person goes about by keyboard or screen reader, and not by mouse or finger. */
export function useKeyboardInUse(): boolean {
  const [isInUse, setInUse] = useState(() => document.querySelector(":focus-visible") !== null);
  useEffect(() => {
    const onKey = () => setInUse(true);
    const onPointer = () => setInUse(false);
    document.addEventListener("keydown", onKey);
    document.addEventListener("pointerdown", onPointer);
    return () => {
      document.removeEventListener("keydown", onKey);
      document.removeEventListener("pointerdown", onPointer);
    };
  }, []);
  return isInUse;
}

const MOVES_MS = 500;

/** A mouse asks for things by moving; it doesn't have to click. What comes under it then counts as after a tap there. */
export function useMouseMoves(listener: () => void) {
  const tell = useEffectEvent(listener);
  useEffect(() => {
    let last = 0;
    const onMove = (event: PointerEvent) => {
      if (event.pointerType !== "mouse" || event.timeStamp - last < MOVES_MS) return;
      last = event.timeStamp;
      isMeant(event);
      tell();
    };
    document.addEventListener("pointermove", onMove);
    return () => document.removeEventListener("pointermove", onMove);
  }, []);
}
