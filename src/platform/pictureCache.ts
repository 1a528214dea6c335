/*
 * Removes pictures from expo-image's disk cache, one by its address or all.
 */
import { Image } from "expo-image";
import type { PictureCache } from "./fileContracts";
import { fileStore } from "./fileStore";

export const pictureCache: PictureCache = {
  async forget(address) {
    const path = await Image.getCachePathAsync(address);
    // Without a path nothing is cached; a bare path becomes a file address first.
    if (path) fileStore.delete(path.startsWith("file:") ? path : `file://${path}`);
  },
  async clear() {
    await Image.clearDiskCache();
  },
};
