import type { PictureScaler } from "./fileContracts";

export const pictureScaler: PictureScaler = { toJpeg: refuse, toSquare: refuse };

async function refuse(): Promise<never> {
  throw new Error("Nothing reads pictures here");
}
