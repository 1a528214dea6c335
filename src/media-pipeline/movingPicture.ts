import { fileStore } from "../platform/fileStore";

/** The type of a picture that moves; null for all others. */
export async function movingPictureMime(place: string): Promise<"image/gif" | "image/webp" | null> {
  const file = await fileStore.read(place);
  const beginning = await Promise.resolve(file.read(0, 21)).finally(() => file.close());
  const text = String.fromCharCode(...beginning);
  if (text.startsWith("GIF8")) return "image/gif";
  const isMoving = text.startsWith("RIFF") && text.startsWith("WEBPVP8X", 8) && (beginning[20] & 2) !== 0;
  return isMoving ? "image/webp" : null;
}
