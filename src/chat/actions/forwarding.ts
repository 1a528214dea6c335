import { isNoteMessage } from "../../bubbles/notices";
import { sealsMedia } from "../../crypto/core";
import {
  attachmentsOf,
  hasFileKeys,
  previewOf,
  type StoredAttachment,
  stripLocalFields,
} from "../../db/contentMedia";
import type { Message } from "../../db/messageQueries";
import { api } from "../../foundation/endpoints";
import type { Attachment, OpaqueContent } from "../../model/content";
import type { MessageKind } from "../../model/enumerations";
import type { OutgoingMessage } from "../../sync/outgoing/sending";

export type Forwarded = Pick<Message, "content"> & { kind: MessageKind };

export function isForwardable(message: Message): message is Message & Forwarded {
  const { kind, deletedAt, undecryptable } = message;
  return !undecryptable && deletedAt === null && kind !== "viewonce" && !isNoteMessage(message);
}

/** Sealed files would be of no use where nobody gets their keys. */
export async function canTakeFiles(conversationId: string, messages: readonly Forwarded[]): Promise<boolean> {
  return !messages.some(({ content }) => hasFileKeys(content)) || sealsMedia(conversationId);
}

/** To send in one go: after a copy that failed, a second try would bring the first ones twice. */
export async function copiesFor(
  messages: readonly Forwarded[],
  conversationId: string,
): Promise<OutgoingMessage[]> {
  const copies: OutgoingMessage[] = [];
  for (const { kind, content } of messages) {
    copies.push({ conversationId, kind, content: await copyContent(content) });
  }
  return copies;
}

/**
 * What a message says to people who weren't there: it calls none of those it named. It has files of its own, since
 * those of the first go when that is deleted.
 */
export async function copyContent({ mentions: _, ...content }: OpaqueContent): Promise<OpaqueContent> {
  const copied: OpaqueContent = { ...content };
  const attachments = attachmentsOf(content);
  if (attachments.length > 0) copied.attachments = await Promise.all(attachments.map(copyAttachment));
  const preview = previewOf(content);
  if (preview?.image) {
    const { image, ...page } = preview;
    // The link is worth sending without its picture.
    const copy = await copyAttachment(image).catch(() => null);
    copied.preview = copy ? { ...page, image: copy } : page;
  }
  return copied;
}

async function copyAttachment(attachment: StoredAttachment): Promise<Attachment> {
  const { thumbBlobId: oldThumbId, ...shared } = stripLocalFields(attachment);
  const blob = await api.media.copy(attachment.blobId);
  const copyThumb = () =>
    oldThumbId &&
    api.media.copy(oldThumbId).then(
      ({ id }) => id,
      () => undefined,
    );
  const thumbBlobId = blob.thumbBlobId ?? (await copyThumb());
  return {
    ...shared,
    blobId: blob.id,
    // Of a sealed file the service knows neither.
    ...(!attachment.key && { mime: blob.mime, size: blob.size }),
    ...(thumbBlobId && { thumbBlobId }),
  };
}
