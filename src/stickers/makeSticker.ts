import { prepareImage } from "../media-pipeline/prepareImage";
import { dropTemp } from "../media-pipeline/staging";
import type { MadePicture } from "../platform/fileContracts";
import { pictureScaler } from "../platform/pictureScaler";
import { subjectCutter } from "../platform/subjectCutter";

/** Of a sticker that is the whole photo, in pixels. */
export const STICKER_SIZE = 512;
const LONGEST_EDGE = 1024;
/** Of the photo that it is cut out of: what is lost here would frame it. */
const PHOTO_QUALITY = 0.95;

export interface MadeSticker extends MadePicture {
  /** Without the photo's background. */
  cutOut: boolean;
}

let isPrepared = false;

/** Each time when a sticker may be wanted soon; only the first time does something. */
export function prepareStickerMaker() {
  if (isPrepared) return;
  isPrepared = true;
  subjectCutter?.prepare?.().catch(() => {}); // the first sticker then takes longer
}

/** What the photo shows, or the middle of the photo where that can't be told from its background. */
export async function makeSticker(photo: string): Promise<MadeSticker> {
  const { uri } = await prepareImage(photo, LONGEST_EDGE, PHOTO_QUALITY);
  try {
    const subject = await cutOut(uri);
    if (subject) return { ...subject, cutOut: true };
    return { ...(await pictureScaler.toSquarePng(uri, STICKER_SIZE)), cutOut: false };
  } finally {
    dropTemp(uri);
  }
}

async function cutOut(jpeg: string): Promise<MadePicture | null> {
  try {
    return (await subjectCutter?.cutOut?.(jpeg)) ?? null;
  } catch {
    return null; // the whole photo makes a sticker, too
  }
}
