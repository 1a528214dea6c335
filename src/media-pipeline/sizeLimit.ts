import { tn } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { sealedSize } from "./sealedFile";

/** Whether the service would refuse a plain file of that size: it counts what sealing adds. */
export function isTooLarge(bytes: number): boolean {
  return sealedSize(bytes) > LIMITS.MAX_BLOB_BYTES;
}

export function tooLargeText(names: readonly string[]): string {
  return tn(
    names.length,
    "Files can be up to {mb} MB. {names} is bigger.",
    "Files can be up to {mb} MB. {names} are bigger.",
    { mb: Math.round(LIMITS.MAX_BLOB_BYTES / 1024 / 1024), names: names.join(", ") },
  );
}
