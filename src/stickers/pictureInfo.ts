type PictureKind = "webp" | "png" | "gif" | "jpg";

interface PictureInfo {
  /** What the picture is, and the ending of a file that holds it. */
  ext: PictureKind;
  /** In pixels, as the file says. */
  width: number;
  height: number;
}

/** What the first bytes of a file say it is, whatever its name says. */
export function pictureKind(bytes: Uint8Array): PictureKind | null {
  if (hasText(bytes, 0, "RIFF") && hasText(bytes, 8, "WEBP")) return "webp";
  if (bytes[0] === 0x89 && hasText(bytes, 1, "PNG")) return "png";
  if (hasText(bytes, 0, "GIF8")) return "gif";
  return bytes[0] === 0xff && bytes[1] === 0xd8 ? "jpg" : null;
}

/** Null for what is no picture, and for one whose size can't be found. */
export function pictureInfo(bytes: Uint8Array): PictureInfo | null {
  const kind = pictureKind(bytes);
  const size = kind && SIZE_OF[kind](bytes);
  return size && { ext: kind, width: size[0], height: size[1] };
}

type Size = [width: number, height: number];

const SIZE_OF: Record<PictureKind, (bytes: Uint8Array) => Size | null> = {
  webp: webpSize,
  png: (bytes) => [number(bytes, 16, 4), number(bytes, 20, 4)],
  gif: (bytes) => [littleEndian(bytes, 6, 2), littleEndian(bytes, 8, 2)],
  jpg: jpegSize,
};

function webpSize(bytes: Uint8Array): Size | null {
  if (hasText(bytes, 12, "VP8X")) return [1 + littleEndian(bytes, 24, 3), 1 + littleEndian(bytes, 27, 3)];
  if (hasText(bytes, 12, "VP8 ")) {
    return [littleEndian(bytes, 26, 2) & 0x3fff, littleEndian(bytes, 28, 2) & 0x3fff];
  }
  if (!hasText(bytes, 12, "VP8L")) return null;
  // Two numbers of 14 bits, one after the other.
  return [1 + (littleEndian(bytes, 21, 2) & 0x3fff), 1 + ((littleEndian(bytes, 22, 3) >> 6) & 0x3fff)];
}

/** It stands in the frame's own segment, after all that cameras write before it. */
function jpegSize(bytes: Uint8Array): Size | null {
  let position = 2;
  while (position + 9 < bytes.length && bytes[position] === 0xff) {
    if (isFrameStart(bytes[position + 1]))
      return [number(bytes, position + 7, 2), number(bytes, position + 5, 2)];
    position += 2 + number(bytes, position + 2, 2);
  }
  return null;
}

function isFrameStart(marker: number) {
  return marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker);
}

function hasText(bytes: Uint8Array, offset: number, text: string) {
  return Array.from(text).every((letter, index) => bytes[offset + index] === letter.charCodeAt(0));
}

/** The most significant byte first. What lies beyond the end reads as 0. */
function number(bytes: Uint8Array, offset: number, length: number) {
  let value = 0;
  for (let index = 0; index < length; index++) value = value * 256 + (bytes[offset + index] ?? 0);
  return value;
}

function littleEndian(bytes: Uint8Array, offset: number, length: number) {
  let value = 0;
  for (let index = length - 1; index >= 0; index--) value = value * 256 + (bytes[offset + index] ?? 0);
  return value;
}
