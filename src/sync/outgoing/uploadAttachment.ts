import type { UploadSpec, UploadThumb } from "../../db/schema/queues";
import type { OnProgress, SyncContext } from "../dependencies";
import type { UploadedFile } from "../incoming/placeholders";

interface AttachmentUpload {
  /** Names the sealed copies. */
  id: string;
  /** With the address of the file to send now. */
  spec: UploadSpec;
  seals: boolean;
  /** Of a sealed picture the service can make no thumbnail, so the phone does. */
  makesThumb: boolean;
  onProgress: OnProgress;
  /** Asked after every wait; throws when nobody needs the file any more. */
  assertWanted(): void;
}

export interface UploadedAttachment {
  file: UploadedFile;
  thumb: UploadedFile | null;
  thumbUri: string | null;
}

type Services = Pick<SyncContext, "uploadFile" | "sealFile" | "makeThumb" | "fileExists" | "releaseFile">;

const SEALED_MIME = "application/octet-stream";
/** Of the whole way of a sealed file. */
const SEALING_SHARE = 0.15;

/** The thumbnail first: it is small, and the attachment names it. */
export async function uploadAttachment(
  services: Services,
  upload: AttachmentUpload,
): Promise<UploadedAttachment> {
  const thumbSpec = await thumbOf(services, upload);
  try {
    let thumb: UploadedFile | null = null;
    if (thumbSpec) {
      const id = `${upload.id}-thumb`;
      thumb = await uploadFile(services, { ...upload, id, spec: thumbSpec, onProgress: () => {} });
    }
    const file = await uploadFile(services, upload);
    upload.assertWanted();
    return { file, thumb, thumbUri: thumbSpec?.uri ?? null };
  } catch (error) {
    // The next try makes another one. A thumbnail that came with the file is kept for it.
    if (thumbSpec && !upload.spec.thumb) services.releaseFile(thumbSpec.uri);
    throw error;
  }
}

async function thumbOf(
  services: Services,
  { spec, makesThumb }: AttachmentUpload,
): Promise<UploadSpec | null> {
  let thumb: UploadThumb | null = spec.thumb ?? null;
  if (!thumb && makesThumb) {
    const made = await services.makeThumb(spec.uri);
    thumb = made && { ...made, mime: "image/jpeg" };
  }
  if (!thumb || !services.fileExists(thumb.uri)) return null;
  return { ...thumb, purpose: "thumb" };
}

async function uploadFile(services: Services, upload: AttachmentUpload): Promise<UploadedFile> {
  const { id, spec, seals, onProgress, assertWanted } = upload;
  const { sealFile, releaseFile } = services;
  assertWanted();
  if (!seals) return { blob: await services.uploadFile(spec, onProgress), sealed: null };

  const sealed = await sealFile(spec.uri, id, (fraction) => onProgress(SEALING_SHARE * fraction));
  try {
    assertWanted();
    const sealedSpec = { uri: sealed.uri, mime: SEALED_MIME, purpose: spec.purpose };
    const blob = await services.uploadFile(sealedSpec, (fraction) =>
      onProgress(SEALING_SHARE + (1 - SEALING_SHARE) * fraction),
    );
    return { blob, sealed };
  } finally {
    releaseFile(sealed.uri);
  }
}
