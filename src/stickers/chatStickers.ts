import { attachmentsOf, type StoredAttachment } from "../db/contentMedia";
import { accountInUse } from "../foundation/accountInUse";
import { msg } from "../foundation/i18n";
import { type MySticker, STICKER_PACK } from "../foundation/rules/stickerValues";
import { outgoingFile } from "../media-pipeline/outgoingFile";
import { openFile, sealedMain } from "../media-pipeline/sealedMedia";
import { liveLocalUri, type Stage } from "../media-pipeline/staging";
import { uuidv7 } from "../model/ids";
import { isJsonObject } from "../model/json";
import { keepSticker, stickerFile, stickerMime } from "./myStickers";

/** Of messages that bring their sticker along as a picture. */
export const PHOTO_PACK = "photo";
/** Stands for such a sticker where only text has room. */
const PHOTO_STICKER_EMOJI = "🖼️";

/** Where a picture doesn't say how large it is. */
const USUAL_EDGE = 512;

/** What to send for one of the app's own stickers. */
export function builtInStickerMessage({ id, emoji }: { id: string; emoji: string }) {
  return { kind: "sticker", content: { type: "sticker", pack: STICKER_PACK, sticker: id, emoji } } as const;
}

/** What to send for one of the person's own; `stagingFor` gives the `stage`. */
export function ownStickerMessage(sticker: MySticker, stage: Stage) {
  const placeholderId = uuidv7();
  const mime = stickerMime(sticker);
  const { attachment, upload } = outgoingFile({
    kind: mime === "image/png" || mime === "image/jpeg" ? "sticker" : "moving",
    ...{ placeholderId, mime, width: sticker.width, height: sticker.height },
    uri: stage(stickerFile(sticker), placeholderId),
  });
  return {
    kind: "sticker" as const,
    content: {
      type: "sticker",
      pack: PHOTO_PACK,
      sticker: sticker.id,
      emoji: PHOTO_STICKER_EMOJI,
      attachments: [attachment],
    },
    attachments: [upload],
  };
}

/** The picture of a message with somebody's own sticker. */
export function photoStickerOf({
  kind,
  content,
}: {
  kind: string;
  content: unknown;
}): StoredAttachment | null {
  if (kind !== "sticker" || !isJsonObject(content) || content.pack !== PHOTO_PACK) return null;
  return attachmentsOf(content)[0] ?? null;
}

/** Keeps what somebody sent among the person's own stickers. */
export async function saveChatSticker(attachment: StoredAttachment): Promise<MySticker> {
  const { isCurrent } = accountInUse();
  const uri = liveLocalUri(attachment.localUri) ?? (await opened(attachment));
  if (!isCurrent()) throw unopenable();
  return keepSticker({ uri, width: edgeOf(attachment.width), height: edgeOf(attachment.height) });
}

function opened(attachment: StoredAttachment): Promise<string> {
  const sealed = sealedMain(attachment);
  if (!sealed && attachment.key) throw unopenable();
  return openFile(sealed ?? { blobId: attachment.blobId, mime: attachment.mime });
}

function unopenable() {
  return new Error(msg("This sticker cannot be opened"));
}

/** The sender's word, which may be anything; a sticker without numbers would not be loaded again. */
function edgeOf(length: unknown): number {
  return typeof length === "number" && length > 0 && Number.isFinite(length) ? length : USUAL_EDGE;
}
