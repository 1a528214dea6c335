export interface ControlMetrics {
  /** How much of the bar each control takes. */
  cell: number;
  /** The diameter of its button. */
  button: number;
  /** Whether there is room for words. */
  label: boolean;
}

const SMALLEST_BUTTON = 36;

/** How large the controls of a bar are, so that all of them fit. */
export function controlMetrics(count: number, length: number, vertical: boolean): ControlMetrics {
  const share = Math.floor(length / Math.max(1, count));
  if (vertical) {
    const cell = Math.min(64, share);
    return { cell, button: Math.min(52, Math.max(SMALLEST_BUTTON, cell - 8)), label: false };
  }
  const cell = Math.min(60, share);
  return { cell, button: Math.min(56, Math.max(SMALLEST_BUTTON, cell - 4)), label: cell >= 48 };
}
