/*
 * Edits pictures in the browser: a blob is decoded into a bitmap, drawn on an offscreen canvas and
 * handed to hold, which gives the address of the result. toJpeg and toShape leave the drawing to
 * edit; toSquarePng draws for itself and keeps transparency. Bitmaps are closed even when drawing
 * fails.
 */
import { JPEG_QUALITY, middleCut, type PictureScaler } from "./fileContracts";
import { blobAt, hold } from "./fileStore.web";

export const pictureScaler: PictureScaler = {
  async edit(place, rotation, plan, _longestEdge, quality = JPEG_QUALITY) {
    const picture = await createImageBitmap(await blobAt(place));
    try {
      // A quarter turn swaps the sides, so that the plan sees the picture as it will stand: 4000 ×
      // 3000 at 90 is planned as 3000 × 4000.
      const isOnItsSide = rotation % 180 !== 0;
      const [width, height] = isOnItsSide ? [picture.height, picture.width] : [picture.width, picture.height];
      const { cut, size } = plan(width, height);
      const part = cut ?? { originX: 0, originY: 0, width, height };
      const target = sizeFor(part, size);

      const canvas = new OffscreenCanvas(target.width, target.height);
      const context = canvas.getContext("2d");
      if (!context) throw new Error("The browser draws no pictures");
      // JPEGs know no transparency: it would turn black, and dark letters on it with it.
      context.fillStyle = "#FFFFFF";
      // Painted before the scaling and moving below, while a unit is still one pixel of the
      // target.
      context.fillRect(0, 0, target.width, target.height);
      context.imageSmoothingQuality = "high";
      // These steps reach the picture in reverse: turned about its middle, moved until the cut's
      // corner lies at 0, 0, then scaled. At a width of 3000 and a cut from 500, the middle lands
      // at 1000.
      context.scale(target.width / part.width, target.height / part.height);
      context.translate(width / 2 - part.originX, height / 2 - part.originY);
      context.rotate((rotation * Math.PI) / 180);
      context.drawImage(picture, -picture.width / 2, -picture.height / 2);
      const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality });
      return { uri: hold(jpeg), ...target };
    } finally {
      picture.close();
    }
  },

  toJpeg(place, longestEdge, quality) {
    const plan = (width: number, height: number) => {
      // Only makes pictures smaller: 4000 × 3000 with an edge of 2000 gives 0.5 and 2000 × 1500,
      // while 1000 × 800 keeps its size.
      const scale = longestEdge / Math.max(width, height);
      return { cut: null, size: scale < 1 ? { width: width * scale, height: height * scale } : null };
    };
    return pictureScaler.edit(place, 0, plan, longestEdge, quality);
  },

  toShape(place, width, height, quality) {
    const plan = (fullWidth: number, fullHeight: number) => ({
      cut: middleCut(fullWidth, fullHeight, width / height),
      size: { width, height },
    });
    return pictureScaler.edit(place, 0, plan, undefined, quality);
  },

  async toSquarePng(place, edge) {
    const picture = await createImageBitmap(await blobAt(place));
    try {
      const { originX, originY, width, height } = middleCut(picture.width, picture.height, 1);
      const canvas = new OffscreenCanvas(edge, edge);
      const context = canvas.getContext("2d");
      if (!context) throw new Error("The browser draws no pictures");
      context.imageSmoothingQuality = "high";
      context.drawImage(picture, originX, originY, width, height, 0, 0, edge, edge);
      return { uri: hold(await canvas.convertToBlob({ type: "image/png" })), width: edge, height: edge };
    } finally {
      picture.close();
    }
  },
};

function sizeFor(part: { width: number; height: number }, size: { width?: number; height?: number } | null) {
  // One given side sets the scale for the other: 1000 × 500 with a width of 200 gives 0.2, and a
  // height of 100. With both given, each is used as it is.
  const scale = size?.width ? size.width / part.width : (size?.height ?? part.height) / part.height;
  // Rounded to whole pixels and at least 1, since an empty canvas can't become a file.
  const sideOf = (given: number | undefined, length: number) =>
    Math.max(1, Math.round(given ?? length * scale));
  return { width: sideOf(size?.width, part.width), height: sideOf(size?.height, part.height) };
}
