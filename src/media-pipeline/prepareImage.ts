import type { MadePicture } from "../platform/fileContracts";
import { pictureScaler } from "../platform/pictureScaler";

/** A photo ready to be staged for its upload. */
export interface PreparedImage extends MadePicture {
  kind: "image";
  mime: "image/jpeg";
}

/** Always a new JPEG, so that nothing of what the first file said besides the picture goes on. */
export async function prepareDownloadedImage(place: string, longestEdge: number): Promise<PreparedImage> {
  const picture = await pictureScaler.toJpeg(place, longestEdge);
  return { kind: "image", mime: "image/jpeg", ...picture };
}
