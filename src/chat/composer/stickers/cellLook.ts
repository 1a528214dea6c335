import type { ReactNode } from "react";

/** Around the picture in a cell of the tray, in points. */
export const CELL_GAP = 6;

export interface CellSurfaceProps {
  size: number;
  label: string;
  hint: string;
  /** What holding it does, for those who can't. */
  holdLabel: string;
  onPress: () => void;
  onHold: () => void;
  children: ReactNode;
}
