import type { MadePicture } from "../platform/fileContracts";
import { pictureScaler } from "../platform/pictureScaler";
import { cropPixels, fitWithin, type PhotoEdit } from "./photoEdit";

/** The longest edge of a photo as it is sent. */
export const STANDARD_IMAGE_EDGE = 2048;
export const HD_IMAGE_EDGE = 4096;

/** A photo ready to be staged for its upload. */
export interface PreparedImage extends MadePicture {
  kind: "image";
  mime: "image/jpeg";
}

/** Always a new JPEG, so that nothing of what the first file said besides the picture goes on: no place, no camera. */
export async function prepareImage(
  place: string,
  longestEdge: number = STANDARD_IMAGE_EDGE,
): Promise<PreparedImage> {
  return photo(await pictureScaler.toJpeg(place, longestEdge));
}

/** The same for a picture from elsewhere, of which nobody has said how large it is. */
export function prepareDownloadedImage(place: string, longestEdge: number): Promise<PreparedImage> {
  return prepareImage(place, longestEdge);
}

/** The photo as the person wants it. */
export async function renderEdit(
  place: string,
  { rotation, crop }: PhotoEdit,
  longestEdge: number,
): Promise<PreparedImage> {
  const edited = await pictureScaler.edit(place, rotation, (width, height) => {
    const cut = cropPixels(crop, width, height);
    const kept = cut ?? { width, height };
    return { cut, size: fitWithin(kept.width, kept.height, longestEdge) };
  });
  return photo(edited);
}

function photo(picture: MadePicture): PreparedImage {
  return { kind: "image", mime: "image/jpeg", ...picture };
}
