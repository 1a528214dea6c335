/** Fractions of the picture's width and height, after its turn. */
export interface CropRect {
  x: number;
  y: number;
  w: number;
  h: number;
}

/**
 * What a person did to a photo: first the turn, then the cut. It fits the photo at every size. Never changed in place:
 * a rendering belongs to exactly the record it was made for.
 */
export interface PhotoEdit {
  /** Clockwise: 0, 90, 180 or 270 degrees. */
  rotation: number;
  /** Null for the whole picture. */
  crop: CropRect | null;
}

/** What a touch on the frame takes hold of: a corner, or all of it. */
export type CropHandle = "tl" | "tr" | "bl" | "br" | "move";

interface Size {
  width: number;
  height: number;
}

export const NO_EDIT: PhotoEdit = { rotation: 0, crop: null };
export const FULL_CROP: CropRect = { x: 0, y: 0, w: 1, h: 1 };
/** The smallest side that dragging a corner leaves. */
export const MIN_CROP = 0.1;

export function isFullCrop(crop: CropRect | null): boolean {
  return !crop || (crop.x < 0.001 && crop.y < 0.001 && crop.w > 0.999 && crop.h > 0.999);
}

export function isEdited({ rotation, crop }: PhotoEdit): boolean {
  return rotation !== 0 || !isFullCrop(crop);
}

/** The same part of the picture stays chosen. */
export function turnClockwise({ rotation, crop }: PhotoEdit): PhotoEdit {
  return {
    rotation: (rotation + 90) % 360,
    crop: crop && { x: 1 - crop.y - crop.h, y: crop.x, w: crop.h, h: crop.w },
  };
}

/** `reach` is how far from a corner a finger still takes it, on each axis. */
export function handleAt(
  { x, y, w, h }: CropRect,
  touchX: number,
  touchY: number,
  reach: { x: number; y: number },
): CropHandle | null {
  const corners = [
    ["tl", x, y],
    ["tr", x + w, y],
    ["bl", x, y + h],
    ["br", x + w, y + h],
  ] as const;
  let nearest: CropHandle | null = null;
  let least = Number.POSITIVE_INFINITY;
  for (const [corner, cornerX, cornerY] of corners) {
    const a = Math.abs(touchX - cornerX) / reach.x;
    const b = Math.abs(touchY - cornerY) / reach.y;
    const distance = a * a + b * b;
    if (a > 1 || b > 1 || distance >= least) continue;
    nearest = corner;
    least = distance;
  }
  if (nearest) return nearest;
  return touchX >= x && touchX <= x + w && touchY >= y && touchY <= y + h ? "move" : null;
}

/** `crop` is the frame as the gesture found it; `ratio` the width to keep for each height, or null. */
export function dragCrop(
  crop: CropRect,
  handle: CropHandle,
  dx: number,
  dy: number,
  ratio: number | null = null,
): CropRect {
  const { x, y, w, h } = crop;
  if (handle === "move") return { x: clamp(x + dx, 0, 1 - w), y: clamp(y + dy, 0, 1 - h), w, h };

  // The corner opposite the dragged one stays.
  const isLeft = handle === "tl" || handle === "bl";
  const isTop = handle === "tl" || handle === "tr";
  const fixedX = isLeft ? x + w : x;
  const fixedY = isTop ? y + h : y;
  const roomX = isLeft ? fixedX : 1 - fixedX;
  const roomY = isTop ? fixedY : 1 - fixedY;
  let width = Math.min(roomX, Math.max(MIN_CROP, isLeft ? w - dx : w + dx));
  let height = Math.min(roomY, Math.max(MIN_CROP, isTop ? h - dy : h + dy));
  if (ratio) {
    if (Math.abs(dx) < Math.abs(dy) * ratio) width = height * ratio;
    width = Math.min(roomX, roomY * ratio, Math.max(width, MIN_CROP, MIN_CROP * ratio));
    height = width / ratio;
  }
  return { x: isLeft ? fixedX - width : fixedX, y: isTop ? fixedY - height : fixedY, w: width, h: height };
}

/** The largest frame of that shape, in the middle. */
export function centredCrop(ratio: number): CropRect {
  const w = Math.min(1, ratio);
  const h = w / ratio;
  return { x: (1 - w) / 2, y: (1 - h) / 2, w, h };
}

/** The ratio of a frame that is square in pixels. */
export function squareRatio(width: number, height: number): number {
  return height / width;
}

/** What to cut out of a picture of that size; null for nothing. */
export function cropPixels(crop: CropRect | null, width: number, height: number) {
  if (!crop || isFullCrop(crop)) return null;
  const originX = clamp(Math.round(crop.x * width), 0, width - 1);
  const originY = clamp(Math.round(crop.y * height), 0, height - 1);
  return {
    originX,
    originY,
    width: clamp(Math.round(crop.w * width), 1, width - originX),
    height: clamp(Math.round(crop.h * height), 1, height - originY),
  };
}

/** The longer side to scale down to; the other one follows. Null when it fits. */
export function fitWithin(width: number, height: number, maxEdge: number): Partial<Size> | null {
  if (Math.max(width, height) <= maxEdge) return null;
  return width >= height ? { width: maxEdge } : { height: maxEdge };
}

/** As large as the box allows, also when that is larger than it is. */
export function containSize(width: number, height: number, boxWidth: number, boxHeight: number): Size {
  const scale = Math.min(boxWidth / width, boxHeight / height);
  return { width: width * scale, height: height * scale };
}

function clamp(value: number, least: number, most: number) {
  return Math.min(most, Math.max(least, value));
}
