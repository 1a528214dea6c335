import { sha256, utf8 } from "./primitives";

/** The same id wherever it is made of the same parts, so that what two devices do at once is done once. */
export function derivedId(...parts: string[]): string {
  const bytes = sha256(utf8(parts.join("\0"))).slice(0, 16);
  bytes[6] = (bytes[6] & 0x0f) | 0x80;
  bytes[8] = (bytes[8] & 0x3f) | 0x80;
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
  return hex.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, "$1-$2-$3-$4-$5");
}
