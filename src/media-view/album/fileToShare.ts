import type { Album } from "../../media-pipeline/findAlbum";
import { SHARE_DIR } from "../../media-pipeline/mediaCache";
import { extensionFor, openSealed, sealedMain } from "../../media-pipeline/sealedMedia";
import { liveLocalUri } from "../../media-pipeline/staging";
import { downloadFile } from "../../media-pipeline/transfer";
import { fileStore } from "../../platform/fileStore";

/** A copy on this phone, which is made if there is none. */
export async function fileToShare({ attachment, kind }: Album["items"][number]): Promise<string> {
  const { blobId, mime, localUri } = attachment;
  const local = liveLocalUri(localUri);
  if (local) return local;
  const sealed = sealedMain(attachment);
  if (sealed) return openSealed(sealed);

  const extension = extensionFor(mime);
  const place = `${SHARE_DIR}/${blobId}.${extension === "bin" ? DEFAULT_EXTENSIONS[kind] : extension}`;
  await downloadFile(blobId, place);
  return fileStore.addressOf(place);
}

/** Apps that receive a file go by its name. */
const DEFAULT_EXTENSIONS = { image: "jpg", video: "mp4" };
