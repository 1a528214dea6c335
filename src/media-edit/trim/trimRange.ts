import type { PickedMedia } from "../../media-pipeline/pickedMedia";

/** What stays of a video, in ms from its beginning. */
export interface TrimRange {
  start: number;
  end: number;
}

/** The shortest part that can be kept. */
export const MIN_TRIM_MS = 1000;
/** Nobody sees a video begin or end that much later. */
const UNNOTICED_MS = 150;

/** Corrects the end that was moved: it stays inside the video and clear of the other one. */
export function clampRange({ start, end }: TrimRange, duration: number, edge: keyof TrimRange): TrimRange {
  const shortest = Math.min(MIN_TRIM_MS, duration);
  return edge === "start"
    ? { start: Math.min(Math.max(0, start), Math.max(0, end - shortest)), end }
    : { start, end: Math.max(Math.min(duration, end), Math.min(duration, start + shortest)) };
}

export function isWholeVideo({ start, end }: TrimRange, duration: number): boolean {
  return start <= UNNOTICED_MS && end >= duration - UNNOTICED_MS;
}

export interface TrimEditorProps {
  video: PickedMedia;
  onCancel: () => void;
  /** With what stays of it, as a video of its own. */
  onDone: (part: PickedMedia) => void;
}
