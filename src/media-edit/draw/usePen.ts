import { useRef, useState } from "react";
import type { MadePicture } from "../../platform/fileContracts";
import { type DrawStroke, farEnough, type Point } from "./drawing";

/** Follows the finger over a photo that is shown `width` points wide. */
export function usePen(photo: MadePicture, width: number, onStroke: (stroke: DrawStroke) => void) {
  const [shown, setShown] = useState<DrawStroke | null>(null);
  // A finger is quicker than the drawing: a tap may have ended before its dot is shown.
  const stroke = useRef<DrawStroke | null>(null);
  /** In points of the screen. */
  const start = useRef<Point>({ x: 0, y: 0 });

  const scale = photo.width / width;
  const leastDistance = Math.max(photo.width, photo.height) / 400;
  const show = (next: DrawStroke | null) => {
    stroke.current = next;
    setShown(next);
  };
  return {
    /** Still under the finger. */
    stroke: shown,
    begin(x: number, y: number, pen: Omit<DrawStroke, "points">) {
      start.current = { x, y };
      show({ ...pen, points: [{ x: x * scale, y: y * scale }] });
    },
    goOn(dx: number, dy: number) {
      const { current } = stroke;
      const next = { x: (start.current.x + dx) * scale, y: (start.current.y + dy) * scale };
      if (!current || !farEnough(current.points.at(-1), next, leastDistance)) return;
      show({ ...current, points: [...current.points, next] });
    },
    end() {
      if (stroke.current) onStroke(stroke.current);
      show(null);
    },
  };
}
