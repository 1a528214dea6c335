import { decrypt, encryptWithNonce, randomBytes } from "../crypto/primitives";

/**
 * A sealed file is a row of chunks, each sealed for itself with XChaCha20-Poly1305 and nothing around them. The nonce
 * holds the chunk's number and whether it is the last one, so a file that was cut, lengthened or put in another
 * order does not open. The format must never change: files sealed today have to open in years.
 */
export interface FileSeal {
  /** 32 bytes. One file only: under the same seal, two files would share their nonces. */
  key: Uint8Array;
  /** The 16 bytes with which each chunk's nonce begins; attachments and sticker records call it `nonce`. */
  prefix: Uint8Array;
}

/** Plain bytes in each chunk but the last, which may hold fewer, or none in an empty file. */
export const FILE_CHUNK = 65536;
const TAG_BYTES = 16;
export const SEALED_CHUNK = FILE_CHUNK + TAG_BYTES;
/** Whatever the file holds, the service learns no more. */
export const SEALED_MIME = "application/octet-stream";

export function newFileSeal(): FileSeal {
  return { key: randomBytes(32), prefix: randomBytes(16) };
}

/** The answer is made anew, or written to an `output` of 16 bytes more than the chunk. */
export function sealChunk(
  { key, prefix }: FileSeal,
  index: number,
  isLast: boolean,
  plain: Uint8Array,
  output?: Uint8Array,
): Uint8Array {
  return encryptWithNonce(key, nonceOf(prefix, index, isLast), plain, output);
}

/** Throws when anything differs from the sealing. */
export function openChunk(
  { key, prefix }: FileSeal,
  index: number,
  isLast: boolean,
  sealed: Uint8Array,
): Uint8Array {
  return decrypt(key, { nonce: nonceOf(prefix, index, isLast), ciphertext: sealed });
}

/** Of a file with so many plain bytes. */
export function sealedSize(plainBytes: number): number {
  return plainBytes + TAG_BYTES * Math.max(1, Math.ceil(plainBytes / FILE_CHUNK));
}

/** In a sealed file of that many bytes. */
export function chunkCount(sealedBytes: number): number {
  return Math.max(1, Math.ceil(sealedBytes / SEALED_CHUNK));
}

function nonceOf(prefix: Uint8Array, index: number, isLast: boolean) {
  const nonce = new Uint8Array(24);
  nonce.set(prefix);
  new DataView(nonce.buffer).setUint32(16, index);
  nonce[23] = isLast ? 1 : 0;
  return nonce;
}
