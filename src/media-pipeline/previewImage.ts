import { readAtMost } from "../foundation/readAtMost";
import { uuidv7 } from "../model/ids";
import { PASSING } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";
import { prepareDownloadedImage, THUMB_EDGE } from "./prepareImage";
import { dropTemp, resolveStaged, stageForUpload } from "./staging";

export const PREVIEW_IMAGE_MAX_EDGE = 800;
const MAX_DOWNLOAD_BYTES = 8 * 1024 * 1024;
const TIMEOUT_MS = 10_000;

/** A picture on its way to become an attachment. */
export interface StagedImage {
  placeholderId: string;
  /** A staged reference. */
  uri: string;
  mime: "image/jpeg";
  width: number;
  height: number;
}

/** The picture of a linked page, small and ready for its upload. Null when it cannot be had; it never fails. */
export async function stagePreviewImage(address: string): Promise<StagedImage | null> {
  const downloaded = `${PASSING}/preview-${uuidv7()}`;
  try {
    await download(address, downloaded);
    return await stageSmaller(downloaded, PREVIEW_IMAGE_MAX_EDGE);
  } catch {
    return null;
  } finally {
    dropTemp(downloaded);
  }
}

/** What stands for a staged photo until somebody opens it. Null when it can't be made. */
export function stageThumb(photo: string): Promise<StagedImage | null> {
  return stageSmaller(resolveStaged(photo), THUMB_EDGE).catch(() => null);
}

async function stageSmaller(place: string, longestEdge: number): Promise<StagedImage> {
  const { uri, mime, width, height } = await prepareDownloadedImage(place, longestEdge);
  const placeholderId = uuidv7();
  try {
    return { placeholderId, uri: stageForUpload(uri, placeholderId), mime, width, height };
  } finally {
    dropTemp(uri);
  }
}

/** Without the person's token and without cookies: the address leads anywhere. */
async function download(address: string, place: string) {
  const answer = await fetch(address, { credentials: "omit", signal: AbortSignal.timeout(TIMEOUT_MS) });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const picture = await readAtMost(answer, MAX_DOWNLOAD_BYTES + 1);
  if (picture.length > MAX_DOWNLOAD_BYTES) throw new Error("Too large a picture");
  const file = await fileStore.write(place);
  await file.append(picture);
  await file.finish();
}
