import { msg } from "../foundation/i18n";
import { type MadePicture, NoRoomError } from "../platform/fileContracts";
import { pictureScaler } from "../platform/pictureScaler";
import { cropPixels, fitWithin, isFullCrop, type PhotoEdit } from "./photoEdit";

/** The longest edge of a photo as it is sent. */
export const STANDARD_IMAGE_EDGE = 2048;
export const HD_IMAGE_EDGE = 4096;
/** Of the small picture that stands for a photo or video until somebody opens it. */
export const THUMB_EDGE = 512;

/** A photo ready to be staged for its upload. */
export interface PreparedImage extends MadePicture {
  kind: "image";
  mime: "image/jpeg";
}

/** Always a new JPEG, so that nothing of what the first file said besides the picture goes on: no place, no camera. */
export function prepareImage(
  place: string,
  longestEdge: number = STANDARD_IMAGE_EDGE,
  quality?: number,
): Promise<PreparedImage> {
  return photo(pictureScaler.toJpeg(place, longestEdge, quality));
}

/** The same for a picture from elsewhere, of which nobody has said how large it is. */
export function prepareDownloadedImage(place: string, longestEdge: number): Promise<PreparedImage> {
  return prepareImage(place, longestEdge);
}

/** The photo as the person wants it. */
export function renderEdit(
  place: string,
  { rotation, crop }: PhotoEdit,
  longestEdge: number,
): Promise<PreparedImage> {
  const plan = (width: number, height: number) => {
    const cut = cropPixels(crop, width, height);
    const kept = cut ?? { width, height };
    return { cut, size: fitWithin(kept.width, kept.height, longestEdge) };
  };
  return photo(pictureScaler.edit(place, rotation, plan, isFullCrop(crop) ? longestEdge : undefined));
}

/** What the platform says when it fails is full of paths and codes. */
async function photo(making: Promise<MadePicture>): Promise<PreparedImage> {
  try {
    return { kind: "image", mime: "image/jpeg", ...(await making) };
  } catch (cause) {
    if (cause instanceof NoRoomError) throw cause;
    throw new Error(msg("This photo could not be opened."), { cause });
  }
}
