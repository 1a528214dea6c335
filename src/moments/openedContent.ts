import type { SealedMomentContent } from "../db/schema/encryption";
import { isJsonObject } from "../model/json";
import { LIMITS } from "../model/limits";
import { BACKGROUND_KEYS } from "./backgrounds";

/**
 * What a sealed moment held when it was opened here, or null where another version of the app left something else.
 * It asks what the schema asks that moments are opened with. That one brings all of the cryptography along, which the
 * first screen can do without.
 */
export function openedContent(stored: unknown): SealedMomentContent | null {
  if (!isJsonObject(stored)) return null;
  const { kind, caption = null, text = null, background = null } = stored;
  const { width = null, height = null, file = null } = stored;
  const isWhole =
    (kind === "photo" || kind === "text") &&
    (caption === null || isTextUpTo(LIMITS.MAX_MOMENT_CAPTION_CHARS, caption)) &&
    (text === null || isTextUpTo(LIMITS.MAX_MOMENT_TEXT_CHARS, text)) &&
    (background === null || BACKGROUND_KEYS.some((key) => key === background)) &&
    [width, height].every((side) => side === null || (Number.isSafeInteger(side) && Number(side) > 0)) &&
    (file === null || isFile(file));
  if (!isWhole) return null;
  return { kind, caption, text, background, width, height, file } as SealedMomentContent;
}

function isFile(file: unknown): boolean {
  if (!isJsonObject(file)) return false;
  return typeof file.key === "string" && typeof file.nonce === "string" && isTextUpTo(100, file.mime);
}

function isTextUpTo(max: number, value: unknown): boolean {
  return typeof value === "string" && value.length <= max;
}
