import { Attachment, type OpaqueContent } from "./content";
import { oneLine } from "./fileName";
import { isJsonObject } from "./json";
import { LIMITS } from "./limits";
import { Uuid } from "./scalars";

/** Far more than any content has. SQLite reads no JSON beyond 1000 levels, and browsers fail to write 8000. */
const MAX_LEVELS = 32;

/**
 * A content as it may be kept. Whoever sealed it chose every member, and file ids and local addresses end as
 * paths on this phone: those that could name anything but a stored file go. So does what is nested so deeply that
 * the database would fail on it, and the chat with it. Words beyond what the app lets anybody write are cut: a few
 * endless texts full of markers would keep their chat from opening.
 */
export function keepableContent(content: OpaqueContent): OpaqueContent {
  const kept = Object.fromEntries(
    Object.entries(content).filter(([, member]) => isWithin(MAX_LEVELS, member)),
  );
  const { attachments, preview } = kept;
  for (const words of ["text", "caption"]) {
    if (typeof kept[words] === "string") kept[words] = kept[words].slice(0, LIMITS.MAX_TEXT_CHARS);
  }
  if (Array.isArray(attachments)) kept.attachments = attachments.filter(isStoredFile).map(keepableFile);
  if (isJsonObject(preview) && preview.image !== undefined) {
    const { image, ...rest } = preview;
    kept.preview = isStoredFile(image) ? { ...rest, image: keepableFile(image) } : rest;
  }
  return kept;
}

function isWithin(levels: number, value: unknown): boolean {
  if (typeof value !== "object" || value === null) return true;
  return levels > 0 && Object.values(value).every((member) => isWithin(levels - 1, member));
}

function isStoredFile(file: unknown): file is Record<string, unknown> {
  if (!isJsonObject(file)) return false;
  const { blobId, thumbBlobId } = file;
  return Uuid.safeParse(blobId).success && (thumbBlobId === undefined || Uuid.safeParse(thumbBlobId).success);
}

const { blobId: _, mime: __, ...FIELDS } = Attachment.shape;

/** Views count on numbers where numbers belong, and on names that stay in their line. */
function keepableFile({ localUri: _, localThumbUri: __, ...file }: Record<string, unknown>) {
  for (const [field, schema] of Object.entries(FIELDS)) {
    if (!schema.safeParse(file[field]).success) delete file[field];
  }
  if (typeof file.name === "string") file.name = oneLine(file.name);
  return { ...file, size: file.size ?? 0 };
}
