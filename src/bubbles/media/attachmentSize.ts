import type { StoredAttachment } from "../../db/contentMedia";

const MAX_HEIGHT = 320;
/** Narrower or lower, there would be nothing to see and to touch. */
const MIN_WIDTH = 120;
const MIN_HEIGHT = 90;

/** Of a single picture, in points. Known before anything of it is loaded, so that nothing moves when it comes. */
export function attachmentSize(
  { width = 4, height = 3 }: Pick<StoredAttachment, "width" | "height">,
  maxWidth: number,
) {
  const scale = Math.min(maxWidth / width, MAX_HEIGHT / height);
  return {
    width: Math.max(MIN_WIDTH, Math.round(width * scale)),
    height: Math.max(MIN_HEIGHT, Math.round(height * scale)),
  };
}
