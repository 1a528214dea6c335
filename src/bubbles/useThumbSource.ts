import { useMemo } from "react";
import type { StoredAttachment } from "../db/contentMedia";
import { sealedMain, sealedThumb } from "../media-pipeline/sealedMedia";
import { liveLocalUri } from "../media-pipeline/staging";
import { useMediaSource } from "../ui/useMediaSource";
import { useOpened } from "./useOpened";

/**
 * Where to take an attachment's small picture from, or with `whole` the file itself. `failed` when there is none for
 * now: it may come when the connection does.
 */
export function useThumbSource(attachment: StoredAttachment, whole = false) {
  const { blobId, thumbBlobId, key, localUri, localThumbUri } = attachment;
  const local = useMemo(
    () => liveLocalUri(whole ? null : localThumbUri, localUri),
    [whole, localThumbUri, localUri],
  );
  const sealed = local ? null : sealedPicture(attachment, whole);
  const opened = useOpened(sealed);
  const source = useMediaSource({
    blobId: whole ? blobId : (thumbBlobId ?? blobId),
    localUri: local ?? opened.uri,
    thumb: !whole && !thumbBlobId,
  });
  // What the service has of a sealed file is no picture.
  if (key && !local && !opened.uri) return { source: null, failed: opened.failed || !sealed };
  return { source, failed: false };
}

function sealedPicture(attachment: StoredAttachment, whole: boolean) {
  const thumb = whole ? null : sealedThumb(attachment);
  const canStandIn = whole || attachment.mime.startsWith("image/");
  return thumb ?? (canStandIn ? sealedMain(attachment) : null);
}
