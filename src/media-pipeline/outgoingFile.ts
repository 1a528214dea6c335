import type { StoredAttachment } from "../db/contentMedia";
import type { UploadSpec, UploadThumb } from "../db/schema/queues";

/**
 * How each kind of file leaves this phone. A photo is a new JPEG by then (`prepareImage`); of sealed ones the engine
 * makes a small picture, while that of a video comes along with it. Whatever the kind, what a file says of the place
 * where it was made stays here: the upload itself sees to that (`forgetPlace`).
 */
const KINDS = {
  photo: {},
  /** Made smaller on its way, where the device can (`compressVideo`). */
  video: { compress: true },
  voice: {},
  /** Also a GIF: made anew it would stand still, and so would its small picture. */
  moving: { asIs: true, animated: true },
  sticker: { asIs: true },
  document: { asIs: true },
} satisfies Record<string, Pick<UploadSpec, "compress" | "asIs" | "animated">>;

/** A file that lies ready for its upload. */
export interface StagedFile {
  /** A photo, unless it says otherwise. */
  kind?: keyof typeof KINDS;
  /** Made up on this phone; it stands for the file until the service has given it an id. */
  placeholderId: string;
  /** As `stageForUpload` answers it. */
  uri: string;
  mime: string;
  /** Left out where only the upload will tell. */
  size?: number;
  name?: string;
  width?: number | null;
  height?: number | null;
  durationMs?: number | null;
  thumb?: UploadThumb | null;
}

/** What a message says of the file while it is on its way, and the upload that belongs to it. */
export function outgoingFile({
  kind = "photo",
  placeholderId,
  uri,
  mime,
  size = 0,
  name,
  thumb,
  ...file
}: StagedFile) {
  const { width, height, durationMs } = file;
  const measures = {
    ...(width && { width }),
    ...(height && { height }),
    ...(durationMs != null && { durationMs }),
  };
  const attachment: StoredAttachment = {
    ...{ blobId: placeholderId, mime, size, ...measures, localUri: uri },
    ...(name && { name }),
    ...(thumb && { localThumbUri: thumb.uri }),
  };
  const upload: UploadSpec = { uri, mime, purpose: "attachment", ...measures, ...KINDS[kind] };
  return { attachment, upload: { placeholderId, upload, thumb } };
}
