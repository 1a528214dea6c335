import type { PictureCache } from "./fileContracts";

/** The browser keeps what it has fetched by its own rules, and no page can take one file out of it. */
export const pictureCache: PictureCache = {
  forget: async () => {},
  clear: async () => {},
};
