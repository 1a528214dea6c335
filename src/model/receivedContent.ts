import type { OpaqueContent } from "./content";
import { isJsonObject } from "./json";
import { Uuid } from "./scalars";

/**
 * A content as it may be kept. Whoever sealed it chose every member, and file ids and local addresses end as
 * paths on this phone: those that could name anything but a stored file go.
 */
export function keepableContent(content: OpaqueContent): OpaqueContent {
  const { attachments, preview } = content;
  const kept = { ...content };
  if (Array.isArray(attachments)) kept.attachments = attachments.filter(isStoredFile).map(withoutLocalFiles);
  if (isJsonObject(preview) && preview.image !== undefined) {
    const { image, ...rest } = preview;
    kept.preview = isStoredFile(image) ? { ...rest, image: withoutLocalFiles(image) } : rest;
  }
  return kept;
}

function isStoredFile(file: unknown): file is Record<string, unknown> {
  if (!isJsonObject(file)) return false;
  const { blobId, thumbBlobId } = file;
  return Uuid.safeParse(blobId).success && (thumbBlobId === undefined || Uuid.safeParse(thumbBlobId).success);
}

function withoutLocalFiles({ localUri: _, localThumbUri: __, ...file }: Record<string, unknown>) {
  return file;
}
