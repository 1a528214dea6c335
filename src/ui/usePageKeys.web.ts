import { useEffect, useEffectEvent } from "react";
import type { PageTurnerProps } from "../platform/contracts";
import { useIsFrontWindow } from "./frontWindow";

/** The arrow keys turn the pages, unless something lies over them. */
export function usePageKeys({ onPrevious, onNext }: PageTurnerProps) {
  const isFrontWindow = useIsFrontWindow();
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const { key, target, altKey, ctrlKey, metaKey, shiftKey } = event;
    // In a video they go back and forth.
    if (altKey || ctrlKey || metaKey || shiftKey || target instanceof HTMLVideoElement) return;
    const turn = { ArrowLeft: onPrevious, ArrowRight: onNext }[key];
    if (turn === undefined || !isFrontWindow()) return;
    event.preventDefault(); // the browser would scroll the pages, also under a picture that is zoomed
    turn?.();
  });
  useEffect(() => {
    const listen = (event: KeyboardEvent) => onKey(event);
    document.addEventListener("keydown", listen);
    return () => document.removeEventListener("keydown", listen);
  }, []);
}
