/*
 * Puts a round video on the message's surface, with the upload badge and the meta pill over it,
 * and decides which messages are shown in this way.
 */
import { attachmentsOf, type StoredAttachment } from "../../db/contentMedia";
import type { Message } from "../../db/messageQueries";
import { MessageSurface } from "../MessageSurface";
import { MetaPill } from "../MetaPill";
import type { MessageBubbleProps } from "../messageProps";
import { RoundVideo } from "./RoundVideo";
import { UploadBadge } from "./UploadBadge";

interface RoundVideoMessageProps {
  message: MessageBubbleProps;
  video: StoredAttachment;
}

/** A video message stands by itself, without a bubble. Taps play it, so two of them are no reaction. */
export function RoundVideoMessage({ message, video }: RoundVideoMessageProps) {
  const { row, onLongPress } = message;
  // The badge goes as soon as the file has a size, even if the message is still pending.
  const isUploading = row.message.status === "pending" && video.localUri && !video.size;
  return (
    <MessageSurface message={{ ...message, doubleTapEmoji: undefined }}>
      <RoundVideo key={row.message.id} video={video} onLongPress={() => onLongPress(row)} />
      {isUploading ? <UploadBadge id={video.blobId} /> : null}
      <MetaPill message={message} style={{ bottom: 2, position: "absolute", right: 2 }} />
    </MessageSurface>
  );
}

/**
 * Null means that the message is no round video to show: `round` must be exactly true, and a
 * message that is deleted, can't be decrypted or has no attachment doesn't count.
 */
export function roundVideoOf({ kind, content, deletedAt, undecryptable }: Message): StoredAttachment | null {
  if (kind !== "video" || content.round !== true || deletedAt !== null || undecryptable) return null;
  return attachmentsOf(content)[0] ?? null;
}
