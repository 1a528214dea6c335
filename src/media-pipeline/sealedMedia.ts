import { fromB64, toB64 } from "../crypto/primitives";
import type { MediaRef } from "../db/contentMedia";
import { msg } from "../foundation/i18n";
import { isSafeBlobId } from "../model/blobId";
import type { Attachment } from "../model/content";
import { DOWNLOADED, SEALED } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";
import { nextTurn } from "../platform/nextTurn";
import { FOLDERS } from "./accountFolders";
import { forgetBlobs, forgottenSince, OPENED_DIR, openedFile, openings } from "./mediaCache";
import { FILE_CHUNK, newFileSeal, openChunk, SEALED_CHUNK, sealChunk } from "./sealedFile";
import { isTooLarge } from "./sizeLimit";
import { isOwnTemp, isStaged, moveOrCopy, resolveStaged, stageForUpload } from "./staging";
import { downloadFile, TooLargeError } from "./transfer";
import { forgetPlace } from "./whereabouts/forgetPlace";

export { extensionFor } from "./mediaCache";

/** A sealed file of the service, and what opens it. */
export interface SealedBlob extends MediaRef {
  key: string;
  /** Only the beginning of the nonces of its chunks. */
  nonce: string;
}

export interface SealedFile {
  uri: string;
  key: string;
  nonce: string;
  /** Of the plain file, in bytes. */
  size: number;
}

/** Then the screen gets its turn. */
const CHUNKS_AT_ONCE = 8;

export function sealedMain({ blobId, key, nonce, mime }: Attachment): SealedBlob | null {
  return key && nonce ? { blobId, key, nonce, mime } : null;
}

export function sealedThumb({ thumbBlobId, thumbKey, thumbNonce }: Attachment): SealedBlob | null {
  if (!thumbBlobId || !thumbKey || !thumbNonce) return null;
  return { blobId: thumbBlobId, key: thumbKey, nonce: thumbNonce, mime: "image/jpeg" };
}

/** Makes a sealed copy beside the staged files, named `id` and ".sealed". */
export async function sealFile(
  uri: string,
  id: string,
  onProgress?: (fraction: number) => void,
): Promise<SealedFile> {
  if (!isSafeBlobId(id)) throw new Error("Not an upload id");
  const address = resolveStaged(uri);
  const source = fileStore.ownPlace(address) ?? address;
  if (isTooLarge(fileStore.size(source) ?? 0)) throw new TooLargeError();
  await forgetPlace(source);
  const sealed = `${FOLDERS.outbox}/${id}${SEALED}`;
  const seal = newFileSeal();
  const output = new Uint8Array(SEALED_CHUNK);
  const size = await convert(
    source,
    sealed,
    FILE_CHUNK,
    (plain, index, isLast) => {
      const room = output.subarray(0, plain.length + SEALED_CHUNK - FILE_CHUNK);
      return sealChunk(seal, index, isLast, plain, room);
    },
    onProgress,
  );
  onProgress?.(1);
  return { uri: fileStore.addressOf(sealed), key: toB64(seal.key), nonce: toB64(seal.prefix), size };
}

/** Answers the address of the plain copy, which is made once however many views ask for it. */
export function openSealed(blob: SealedBlob): Promise<string> {
  return openOnce(blob, async (opened) => {
    const seal = { key: fromB64(blob.key), prefix: fromB64(blob.nonce) };
    const downloaded = `${OPENED_DIR}/${blob.blobId}${DOWNLOADED}`;
    try {
      await downloadFile(blob.blobId, downloaded);
      await convert(downloaded, opened, SEALED_CHUNK, (chunk, index, isLast) =>
        openChunk(seal, index, isLast, chunk),
      );
    } finally {
      fileStore.delete(downloaded);
    }
  });
}

/** The same for a file that was never sealed: players in a browser cannot ask the service for it themselves. */
function openPlain(blob: MediaRef): Promise<string> {
  return openOnce(blob, (opened) => downloadFile(blob.blobId, opened));
}

/** Whichever of the two it is. */
export function openFile(blob: SealedBlob | MediaRef): Promise<string> {
  return "key" in blob ? openSealed(blob) : openPlain(blob);
}

/** Without any download: null when there is no plain copy yet. */
export function openedUri(blob: MediaRef): string | null {
  try {
    const opened = openedFile(blob);
    return fileStore.size(opened) ? fileStore.addressOf(opened) : null;
  } catch {
    return null;
  }
}

/** Makes the sender's own file the plain copy, so that it is never downloaded. */
export function keepOpened(blobId: string, mime: string, uri: string) {
  try {
    const opened = openedFile({ blobId, mime });
    if (fileStore.size(opened) === null) {
      moveOrCopy(resolveStaged(uri), opened, isStaged(uri) || isOwnTemp(uri));
    }
  } catch {
    // Then it is downloaded when it is first shown.
  }
}

/** For the case that the service has lost them. Null unless all of them are here. */
export function stageOpened(blobs: MediaRef[]): string[] | null {
  const kept = blobs.map((blob) => ({ uri: openedUri(blob), id: blob.blobId }));
  return kept.every(({ uri }) => uri) ? kept.map(({ uri, id }) => stageForUpload(uri!, id)) : null;
}

/** At sign-out. Openings that are still under way leave nothing behind either. */
export function clearOpened() {
  forgetBlobs(new Set(openings.keys()));
  try {
    fileStore.delete(OPENED_DIR);
  } catch {
    // What is left there goes with the next trim.
  }
}

function openOnce(blob: MediaRef, open: (opened: string) => Promise<void>): Promise<string> {
  const present = openedUri(blob);
  if (present) return Promise.resolve(present);
  const running = openings.get(blob.blobId);
  if (running) return running;
  const opening = openUnlessForgotten(blob, open).finally(() => openings.delete(blob.blobId));
  openings.set(blob.blobId, opening);
  return opening;
}

async function openUnlessForgotten(blob: MediaRef, open: (opened: string) => Promise<void>) {
  const startedAt = Date.now();
  const isForgotten = () => forgottenSince(blob.blobId, startedAt);
  const opened = openedFile(blob);
  try {
    await open(opened);
  } catch (error) {
    // Its work files may have gone from under it.
    if (!isForgotten()) throw error;
  }
  if (isForgotten()) {
    fileStore.delete(opened);
    throw new Error(msg("This file is gone"));
  }
  return fileStore.addressOf(opened);
}

/** Chunk by chunk, so that a long video takes no more memory than a photo. Answers the size of the first file. */
async function convert(
  from: string,
  to: string,
  chunkBytes: number,
  change: (chunk: Uint8Array, index: number, isLast: boolean) => Uint8Array,
  onProgress?: (fraction: number) => void,
): Promise<number> {
  const source = await fileStore.read(from);
  try {
    const target = await fileStore.write(to);
    try {
      const count = Math.max(1, Math.ceil(source.size / chunkBytes));
      for (let index = 0; index < count; index++) {
        const start = index * chunkBytes;
        const chunk = await source.read(start, chunkBytes);
        if (start + chunk.length < Math.min(start + chunkBytes, source.size)) {
          throw new Error("The file changed while it was read");
        }
        await target.append(change(chunk, index, index === count - 1));
        if (index % CHUNKS_AT_ONCE !== CHUNKS_AT_ONCE - 1) continue;
        onProgress?.((index + 1) / count);
        await new Promise<void>(nextTurn);
      }
      await target.finish();
    } catch (error) {
      target.cancel();
      throw error;
    }
  } finally {
    source.close();
  }
  return source.size;
}
