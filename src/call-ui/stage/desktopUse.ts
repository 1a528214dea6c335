/** A phone's screen reader tells by itself that it runs. */
export function useKeyboardInUse(): boolean {
  return false;
}

export function useMouseMoves(_listener: () => void) {}
