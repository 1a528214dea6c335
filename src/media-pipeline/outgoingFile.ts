import type { StoredAttachment } from "../db/contentMedia";
import type { UploadSpec, UploadThumb } from "../db/schema/queues";

/** A file that lies ready for its upload. */
export interface StagedFile {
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
  handling?: Pick<UploadSpec, "compress" | "asIs" | "animated">;
}

/** What a message says of the file while it is on its way, and the upload that belongs to it. */
export function outgoingFile({
  placeholderId,
  uri,
  mime,
  size = 0,
  name,
  thumb,
  handling,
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
  const upload: UploadSpec = { uri, mime, purpose: "attachment", ...measures, ...handling };
  return { attachment, upload: { placeholderId, upload, thumb } };
}
