/*
 * Seals whole files chunk by chunk in memory and opens them again, with no disk or server. Two
 * helpers do what a caller has to do: number the chunks from 0, mark the last one and cut at the
 * right sizes. Opening knows nothing but the sealed length, so a changed length also changes which
 * chunk is taken for the last. One test fixes the nonce's bytes, on which files that are already
 * sealed depend.
 */
import { randomBytes } from "node:crypto";
import { xchacha20poly1305 } from "@noble/ciphers/chacha.js";
import { describe, expect, test } from "vitest";
import {
  chunkCount,
  FILE_CHUNK,
  type FileSeal,
  newFileSeal,
  openChunk,
  SEALED_CHUNK,
  sealChunk,
} from "./sealedFile";

// Each chunk grows by a 16-byte tag. An empty file is still one chunk, of the tag alone, and a
// file of exactly 65536 bytes gets no empty chunk after its full one.
test.each([
  [0, [16]],
  [1, [17]],
  [FILE_CHUNK - 1, [SEALED_CHUNK - 1]],
  [FILE_CHUNK, [SEALED_CHUNK]],
  [FILE_CHUNK + 1, [SEALED_CHUNK, 17]],
  [2 * FILE_CHUNK, [SEALED_CHUNK, SEALED_CHUNK]],
])("a file of %i bytes opens again", (size, sealedSizes) => {
  const seal = newFileSeal();
  const plain = randomBytes(size);
  const chunks = sealAll(seal, plain);
  expect(chunks.map((chunk) => chunk.length)).toEqual(sealedSizes);
  expect(Buffer.compare(openAll(seal, Buffer.concat(chunks)), plain)).toBe(0);
});

describe("a file that was tampered with does not open", () => {
  const seal = newFileSeal();
  // Two full chunks and a half one, so the last differs from the others in length as well as in
  // its mark.
  const plain = randomBytes(2.5 * FILE_CHUNK);
  const [first, second, third] = sealAll(seal, plain);
  const whole = Buffer.concat([first, second, third]);
  const other = sealAll(newFileSeal(), plain);

  // Cut between chunks, the second is opened as the last but was sealed as not the last. With one
  // left out, the third is opened as number 1 but was sealed as number 2. Byte 70000 lies in the
  // second chunk, which begins at 65552. With nothing left, one chunk is still expected, and its
  // tag is missing.
  test.each<[string, Uint8Array]>([
    ["cut between two chunks", whole.subarray(0, 2 * SEALED_CHUNK)],
    ["cut inside a chunk", whole.subarray(0, -1)],
    ["one byte longer", Buffer.concat([whole, Buffer.of(0)])],
    ["two chunks swapped", Buffer.concat([second, first, third])],
    ["a chunk left out", Buffer.concat([first, third])],
    ["a chunk sent twice", Buffer.concat([first, first, second, third])],
    ["a chunk of another sealing", Buffer.concat([first, other[1], third])],
    ["one bit changed", Buffer.from(whole).fill(whole[70_000] ^ 1, 70_000, 70_001)],
    ["nothing left", Buffer.alloc(0)],
  ])("%s", (_name, sealed) => {
    expect(() => openAll(seal, sealed)).toThrow();
  });
});

test("the nonce of a chunk is the prefix, its number, and whether it is the last", () => {
  const seal = newFileSeal();
  const plain = randomBytes(10);
  const sealedWith = (...ending: number[]) =>
    xchacha20poly1305(seal.key, Buffer.concat([seal.prefix, Buffer.from(ending)])).encrypt(plain);
  // 258 is 1 × 256 + 2, so the number reads 0, 0, 1, 2 with the highest byte first. Three zeros
  // follow, then the mark of the last chunk. The cipher library is called directly here, so the
  // layout is checked against something other than the code under test.
  expect(sealChunk(seal, 258, false, plain)).toEqual(sealedWith(0, 0, 1, 2, 0, 0, 0, 0));
  expect(sealChunk(seal, 258, true, plain)).toEqual(sealedWith(0, 0, 1, 2, 0, 0, 0, 1));
});

function sealAll(seal: FileSeal, plain: Uint8Array) {
  const count = Math.max(1, Math.ceil(plain.length / FILE_CHUNK));
  return Array.from({ length: count }, (_, i) =>
    sealChunk(seal, i, i === count - 1, plain.subarray(i * FILE_CHUNK, (i + 1) * FILE_CHUNK)),
  );
}

function openAll(seal: FileSeal, sealed: Uint8Array) {
  // Every slice but the last is a full sealed chunk; `subarray` stops at the end by itself.
  const count = chunkCount(sealed.length);
  return Buffer.concat(
    Array.from({ length: count }, (_, i) =>
      openChunk(seal, i, i === count - 1, sealed.subarray(i * SEALED_CHUNK, (i + 1) * SEALED_CHUNK)),
    ),
  );
}
