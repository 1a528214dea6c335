/*
 * Rejects each request with the same error, whatever the picture.
 */
import type { PictureScaler } from "./fileContracts";

export const pictureScaler: PictureScaler = {
  edit: refuse,
  toJpeg: refuse,
  toShape: refuse,
  toSquarePng: refuse,
};

async function refuse(): Promise<never> {
  throw new Error("Nothing reads pictures here");
}
