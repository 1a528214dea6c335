import { ApiError } from "../foundation/api";
import { msg, t } from "../foundation/i18n";
import { apiUrl } from "../foundation/serverAddress";
import type { ApiErrorBody } from "../model/account";
import type { BlobPurpose } from "../model/enumerations";
import { LIMITS } from "../model/limits";
import type { BlobView } from "../model/media";
import { UPLOAD_HEADERS } from "../model/uploadHeaders";
import { type FilePlace, NoRoomError, SEALED, type TransferWatch } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";
import { fileTransfer } from "../platform/fileTransfer";
import { mediaHeaders, mediaUrl } from "./mediaAddress";
import { forgetPlace } from "./whereabouts/forgetPlace";

export interface Upload {
  uri: string;
  mime: string;
  purpose: BlobPurpose;
  durationMs?: number | null;
  width?: number | null;
  height?: number | null;
  /** The service keeps the file exactly as it is. */
  asIs?: boolean;
}

/** As the service would say, only before the whole file has gone there. */
export class TooLargeError extends ApiError {
  constructor() {
    super(413, "payload_too_large", msg("Too big to send"));
  }
}

/** A network that fades away in the middle tells nobody, and others wait for this file: uploads, or views. */
const LONGEST_STANDSTILL_MS = 60_000;

/** Fails with an `ApiError`, and never tries again by itself. */
export async function uploadFile(upload: Upload, onProgress?: (fraction: number) => void): Promise<BlobView> {
  if ((fileStore.size(upload.uri) ?? 0) > LIMITS.MAX_BLOB_BYTES) throw new TooLargeError();
  const { status, body } = await send(upload, (sent, total) => {
    if (total > 0) onProgress?.(sent / total);
  }).catch((cause) => {
    throw new ApiError(0, "network", t("Upload failed: could not reach the server"), cause);
  });
  const answer = parse(body);
  // A success without a blob is none: a message would point to nothing.
  if (status >= 200 && status < 300 && typeof answer?.id === "string") return answer as BlobView;
  const {
    code = "internal",
    message = t("Upload failed ({status})", { status }),
    details,
  } = answer?.error ?? {};
  throw new ApiError(status, code, message, details);
}

/** A file of the service as it lies there. What platforms say of a failure is full of codes and addresses. */
export async function downloadFile(blobId: string, place: FilePlace) {
  try {
    await fetchFile(mediaUrl(blobId), mediaHeaders(), place);
  } catch (cause) {
    const reason = String(cause);
    if (/(HTTP|status:) (404|410)\b/.test(reason)) throw new Error(msg("This file is gone"), { cause });
    if (/ENOSPC|QuotaExceeded/.test(reason)) throw new NoRoomError();
    throw new ApiError(0, "network", "The file did not come", cause);
  }
}

/** Given up once it stands still, so that whoever wants the file can begin again. */
export function fetchFile(url: string, headers: Record<string, string>, place: FilePlace) {
  return whileMoving(
    () => {},
    (watch) => fileTransfer.download(url, headers, place, watch),
  );
}

async function send(upload: Upload, onProgress: TransferWatch["onProgress"]) {
  // Before any wait, after which somebody else may be signed in, and elsewhere.
  const [address, headers] = [`${apiUrl()}/v1/media`, uploadHeaders(upload)];
  // In its short form: the address of a file can change with what is in it.
  const place = fileStore.ownPlace(upload.uri) ?? upload.uri;
  // A sealed file looks like anything, sometimes like a photo.
  if (!place.endsWith(SEALED)) await forgetPlace(place);
  return whileMoving(onProgress, (watch) => fileTransfer.upload(place, address, headers, watch));
}

async function whileMoving<Result>(
  onProgress: TransferWatch["onProgress"],
  move: (watch: TransferWatch) => Promise<Result>,
): Promise<Result> {
  const standstill = new AbortController();
  const watch = () => setTimeout(() => standstill.abort(), LONGEST_STANDSTILL_MS);
  let timer = watch();
  try {
    return await move({
      signal: standstill.signal,
      onProgress(moved, total) {
        clearTimeout(timer);
        timer = watch();
        onProgress(moved, total);
      },
    });
  } finally {
    clearTimeout(timer);
  }
}

function uploadHeaders({ mime, purpose, durationMs, width, height, asIs }: Upload) {
  const headers: Record<string, string> = {
    "content-type": mime,
    [UPLOAD_HEADERS.purpose]: purpose,
    ...mediaHeaders(),
  };
  for (const [name, value] of Object.entries({ durationMs, width, height })) {
    if (value != null) headers[UPLOAD_HEADERS[name as "width"]] = String(Math.round(value));
  }
  if (asIs) headers[UPLOAD_HEADERS.asIs] = "1";
  return headers;
}

function parse(body: string): (Partial<BlobView> & Partial<ApiErrorBody>) | null {
  try {
    return JSON.parse(body);
  } catch {
    return null;
  }
}
