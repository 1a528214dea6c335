import type { FilePlace } from "../../platform/fileContracts";
import { fileStore } from "../../platform/fileStore";
import { aviPatches, isAvi } from "./avi";
import { boxPatches, isBoxed } from "./films";
import { pictureCleaner } from "./pictures";
import { isTiff, tiffPatches } from "./tiff";
import { isWebm, webmPatches } from "./webm";

/**
 * Cameras write into their files where somebody was, and libraries carry it over into smaller copies. Photos and videos
 * lose this here, with all else that they say besides the picture, and songs the place alone. The file keeps its length
 * and plays as before; any other file stays as it is. It is read in pieces, however large it is.
 */
export async function forgetPlace(place: FilePlace) {
  const file = await fileStore.read(place);
  const patches = await (async () => {
    const beginning = await file.read(0, 16);
    if (isBoxed(beginning)) return boxPatches(file);
    if (isAvi(beginning)) return aviPatches(file);
    if (isWebm(beginning)) return webmPatches(file);
    if (isTiff(beginning)) return tiffPatches(file);
    return pictureCleaner(beginning)?.(file) ?? [];
  })().finally(() => file.close());
  if (patches.length > 0) await fileStore.patch(place, patches);
}
