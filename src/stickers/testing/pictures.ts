import { readFileSync } from "node:fs";

/** One of the app's own stickers, 512 pixels wide and high. */
export const realSticker = (id: string) =>
  new Uint8Array(readFileSync(new URL(`../../../assets/art-built/stickers/${id}.webp`, import.meta.url)));

/** As much of a picture as is looked at; `content` tells one from another. */
export function picture(width: number, height: number, content = "", length = 64): Uint8Array {
  const bytes = Buffer.alloc(Math.max(length, 30 + content.length));
  bytes.write("RIFF");
  bytes.write("WEBPVP8X", 8);
  bytes.writeUIntLE(width - 1, 24, 3);
  bytes.writeUIntLE(height - 1, 27, 3);
  bytes.write(content, 30);
  return new Uint8Array(bytes);
}
