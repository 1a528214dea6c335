import { isMediaContent, previewOf, type StoredAttachment } from "../../db/contentMedia";
import type { OpaqueContent } from "../../model/content";
import { isJsonObject } from "../../model/json";
import type { BlobView } from "../../model/media";
import type { SealedUpload } from "../dependencies";

/** A file on the service. Of a sealed one the service knows only the sealed size and type. */
export interface UploadedFile {
  blob: BlobView;
  sealed: SealedUpload | null;
}

/** While its upload waits, a file stands in the content under an id that the sender's phone made up. */
export function replaceAttachment(
  content: OpaqueContent,
  placeholderId: string,
  file: UploadedFile,
  thumb: UploadedFile | null,
): OpaqueContent {
  return changeFile(content, placeholderId, ({ localUri: _, localThumbUri: __, ...known }) => ({
    ...known,
    ...(file.sealed ? sealedFields(file.blob, file.sealed, thumb) : plainFields(file.blob, thumb)),
  }));
}

export function swapLocalFile(
  content: OpaqueContent,
  placeholderId: string,
  localUri: string,
): OpaqueContent {
  return changeFile(content, placeholderId, (file) => ({ ...file, localUri }));
}

/** A text whose only file is the picture of its link: it says the same without. */
export function needsNoFiles(content: OpaqueContent): boolean {
  return !isMediaContent(content) && previewOf(content)?.image !== undefined;
}

export function withoutPicture(content: OpaqueContent): OpaqueContent {
  if (!isJsonObject(content.preview)) return content;
  const { image: _, ...preview } = content.preview;
  return { ...content, preview };
}

function sealedFields(blob: BlobView, { size, key, nonce }: SealedUpload, thumb: UploadedFile | null) {
  return {
    ...{ blobId: blob.id, size, key, nonce },
    ...(thumb?.sealed && {
      thumbBlobId: thumb.blob.id,
      thumbKey: thumb.sealed.key,
      thumbNonce: thumb.sealed.nonce,
    }),
  };
}

/** The service may have converted the file. */
function plainFields(blob: BlobView, thumb: UploadedFile | null) {
  const { id: blobId, mime, size, width, height, durationMs } = blob;
  const thumbBlobId = blob.thumbBlobId ?? thumb?.blob.id;
  return {
    ...{ blobId, mime, size },
    ...(width !== null && { width }),
    ...(height !== null && { height }),
    ...(durationMs !== null && { durationMs }),
    ...(thumbBlobId && { thumbBlobId }),
  };
}

function changeFile(
  content: OpaqueContent,
  blobId: string,
  change: (file: StoredAttachment) => StoredAttachment,
): OpaqueContent {
  const changed = (file: unknown) => (isFile(file) && file.blobId === blobId ? change(file) : file);
  const { attachments, preview } = content;
  return {
    ...content,
    ...(Array.isArray(attachments) && { attachments: attachments.map(changed) }),
    ...(isJsonObject(preview) &&
      preview.image !== undefined && {
        preview: { ...preview, image: changed(preview.image) },
      }),
  };
}

function isFile(value: unknown): value is StoredAttachment {
  return isJsonObject(value) && typeof value.blobId === "string";
}
