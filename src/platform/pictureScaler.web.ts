import { JPEG_QUALITY, type MadePicture, type PictureScaler } from "./fileContracts";
import { blobAt } from "./fileStore.web";

export const pictureScaler: PictureScaler = {
  async toJpeg(place, longestEdge) {
    const picture = await createImageBitmap(await blobAt(place));
    const { width, height } = picture;
    const scale = Math.min(1, longestEdge / Math.max(width, height));
    return draw(picture, [0, 0, width, height], Math.round(width * scale), Math.round(height * scale));
  },

  async toSquare(place, edge) {
    const picture = await createImageBitmap(await blobAt(place));
    const { width, height } = picture;
    const side = Math.min(width, height);
    return draw(picture, [(width - side) / 2, (height - side) / 2, side, side], edge, edge);
  },
};

/** `part` is left, top, width and height of what is taken. */
async function draw(
  picture: ImageBitmap,
  part: [number, number, number, number],
  width: number,
  height: number,
): Promise<MadePicture> {
  try {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d");
    if (context) context.imageSmoothingQuality = "high";
    context?.drawImage(picture, ...part, 0, 0, width, height);
    const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality: JPEG_QUALITY });
    return { uri: URL.createObjectURL(jpeg), width, height };
  } finally {
    picture.close();
  }
}
