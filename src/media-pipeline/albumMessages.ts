import type { StoredAttachment } from "../db/contentMedia";
import { uuidv7 } from "../model/ids";
import { LIMITS } from "../model/limits";
import { outgoingFile } from "./outgoingFile";
import type { MediaToSend } from "./pickedMedia";
import type { Stage } from "./staging";
import { VIEW_ONCE_KIND } from "./viewOnce";

/** What the sync engine sends; each message once its files are uploaded. */
interface MediaMessage {
  conversationId: string;
  kind: "image" | "video" | typeof VIEW_ONCE_KIND;
  content: Record<string, unknown> & { type: string; attachments: StoredAttachment[] };
  replyToId: string | null;
  attachments: ReturnType<typeof outgoingFile>["upload"][];
}

export interface AlbumOptions {
  caption?: string;
  replyToId?: string | null;
}

/**
 * Turns photos and videos into messages, in the order in which to send them. Their files are staged on the way:
 * `stagingFor` puts them back when that fails.
 */
export function albumMessages(
  conversationId: string,
  items: readonly MediaToSend[],
  { caption = "", replyToId = null }: AlbumOptions,
  stage: Stage,
): MediaMessage[] {
  const groups = groupForSending(items);
  const captioned = groups.find(([first]) => !first.viewOnce && !first.round);
  const words = caption.trim();
  return groups.map((group, index) => ({
    conversationId,
    replyToId: index === 0 ? replyToId : null,
    ...messageOf(group, words && group === captioned ? words : null, stage),
  }));
}

/** All plain photos gather at the place of the first one; what moves or opens only once goes by itself. */
export function groupForSending<Item extends Pick<MediaToSend, "kind" | "viewOnce" | "isMoving">>(
  items: readonly Item[],
  size: number = LIMITS.MAX_ATTACHMENTS_PER_MESSAGE,
): Item[][] {
  const photos = items.filter(isPlainPhoto);
  const albums: Item[][] = [];
  for (let start = 0; start < photos.length; start += size) albums.push(photos.slice(start, start + size));
  return items.flatMap((item) => {
    if (!isPlainPhoto(item)) return [[item]];
    return item === photos[0] ? albums : [];
  });
}

function isPlainPhoto({ kind, viewOnce, isMoving }: Pick<MediaToSend, "kind" | "viewOnce" | "isMoving">) {
  return kind === "image" && !viewOnce && !isMoving;
}

function messageOf(group: MediaToSend[], caption: string | null, stage: Stage) {
  const [first] = group;
  const files = group.map((item) => stagedFile(item, stage));
  const media = {
    attachments: files.map(({ attachment }) => attachment),
    ...(caption && { caption }),
  };
  const attachments = files.map(({ upload }) => upload);
  if (first.viewOnce) {
    const kind = VIEW_ONCE_KIND;
    return { kind, content: { type: kind, media: first.kind, ...media }, attachments } as const;
  }
  const { kind } = first;
  return {
    kind,
    content: {
      type: kind,
      ...media,
      ...(first.round && { round: true }),
      ...(first.isMoving && { gif: true }),
    },
    attachments,
  } as const;
}

function stagedFile(
  { kind, uri, mime, width, height, durationMs, viewOnce, isMoving, ...item }: MediaToSend,
  stage: Stage,
) {
  const placeholderId = uuidv7();
  const isVideo = kind === "video";
  const file = {
    placeholderId,
    uri: stage(uri, placeholderId),
    mime: isVideo || isMoving ? mime : "image/jpeg",
    width,
    height,
  };
  if (!isVideo) return outgoingFile({ kind: isMoving ? "moving" : "photo", ...file });
  // What opens only once must not be seen in small before.
  const thumb = item.thumbUri &&
    !viewOnce && {
      uri: stage(item.thumbUri, `${placeholderId}-thumb`),
      mime: "image/jpeg",
      width: item.thumbWidth ?? 0,
      height: item.thumbHeight ?? 0,
    };
  return outgoingFile({
    kind: "video",
    ...file,
    durationMs: durationMs || null,
    thumb: thumb || null,
  });
}
