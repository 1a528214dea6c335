/*
 * Has no cache, so both calls finish without doing anything.
 */
import type { PictureCache } from "./fileContracts";

export const pictureCache: PictureCache = {
  forget: async () => {},
  clear: async () => {},
};
