// How far the large picture is zoomed, and where it lies then. Worklets: the frames of a gesture ask.

import { clamp, type Size } from "../self-view/selfViewGeometry";

const MAX_ZOOM = 4;
/** Phones run out of memory for larger pictures. */
const MAX_ZOOM_PIXELS = 16_000_000;

export function maxZoom({ width, height }: Size, pixelRatio: number): number {
  const pixels = width * height * pixelRatio ** 2;
  return pixels <= 0 ? MAX_ZOOM : clamp(Math.sqrt(MAX_ZOOM_PIXELS / pixels), 1, MAX_ZOOM);
}

/** How far it can be moved along a side without leaving an edge bare. */
export function panLimit(scale: number, length: number): number {
  "worklet";
  return Math.max(0, (length * (scale - 1)) / 2);
}

export function clampPan(pan: number, scale: number, length: number): number {
  "worklet";
  const limit = panLimit(scale, length);
  return clamp(pan, -limit, limit);
}

/** Keeps the same point of the picture under the fingers, along one side. */
export function focalPan(
  startPan: number,
  startFocal: number,
  focal: number,
  length: number,
  from: number,
  to: number,
): number {
  "worklet";
  const offset = startFocal - length / 2 - startPan;
  return focal - length / 2 - (offset * to) / from;
}

export function zoomFrame({ width, height }: Size, scale: number, x: number, y: number) {
  "worklet";
  return {
    width: width * scale,
    height: height * scale,
    left: (width - width * scale) / 2 + x,
    top: (height - height * scale) / 2 + y,
  };
}
