import type { Attachment, LinkPreview } from "../model/content";
import { isJsonObject } from "../model/json";

// Stored contents come from every version of the app and the service: these readers never fail on one.

/** An attachment as it is stored; while its upload waits, the sender's phone also knows the files. */
export interface StoredAttachment extends Attachment {
  localUri?: string;
  localThumbUri?: string;
}

/** Names one file of the service, for whoever has to forget its local copies. */
export interface MediaRef {
  blobId: string;
  mime: string;
}

export function attachmentsOf(content: unknown): StoredAttachment[] {
  const attachments = isJsonObject(content) ? content.attachments : null;
  return Array.isArray(attachments) ? attachments.filter(isAttachment) : [];
}

/** The link preview. Those stored long ago weren't looked at when they came: what isn't as it should be is left out. */
export function previewOf(content: unknown): LinkPreview | null {
  const preview = isJsonObject(content) ? content.preview : null;
  if (!isJsonObject(preview) || typeof preview.url !== "string") return null;
  const kept = Object.entries(preview).filter(([name, member]) => {
    if (name === "image") return isAttachment(member);
    return typeof member === "string" || !PREVIEW_WORDS.includes(name);
  });
  return { ...Object.fromEntries(kept), url: preview.url };
}

const PREVIEW_WORDS = ["title", "description", "siteName"];

/** Everything the content keeps on the service, thumbnails included. */
export function mediaOf(content: unknown): MediaRef[] {
  const files = attachmentsOf(content);
  const image = previewOf(content)?.image;
  if (image) files.push(image);
  return files.flatMap(({ blobId, mime, thumbBlobId }) => {
    const file = { blobId, mime };
    return typeof thumbBlobId === "string" ? [file, { blobId: thumbBlobId, mime: "image/jpeg" }] : [file];
  });
}

/** Whether it tells the keys to files that were sealed. */
export function hasFileKeys(content: unknown): boolean {
  const image: StoredAttachment | undefined = previewOf(content)?.image;
  return [...attachmentsOf(content), ...(image ? [image] : [])].some(({ key }) => key !== undefined);
}

/** The attachment as others may see it: paths on this phone stay here. */
export function stripLocalFields(attachment: StoredAttachment): Attachment {
  const { localUri: _, localThumbUri: __, ...shared } = attachment;
  return shared;
}

export function isMediaContent(content: unknown): boolean {
  return isJsonObject(content) && content.attachments !== undefined;
}

function isAttachment(value: unknown): value is StoredAttachment {
  return isJsonObject(value) && typeof value.blobId === "string" && typeof value.mime === "string";
}
