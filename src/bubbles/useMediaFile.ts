import { useMemo } from "react";
import type { StoredAttachment } from "../db/contentMedia";
import { sealedMain } from "../media-pipeline/sealedMedia";
import { liveLocalUri } from "../media-pipeline/staging";
import { PLAYERS_SEND_HEADERS } from "../platform/Video";
import { useMediaSource } from "../ui/useMediaSource";
import { useOpened } from "./useOpened";

interface MediaFile {
  attachment: StoredAttachment;
  kind: "image" | "video" | "audio";
}

/** The photo, video or sound itself: from this phone, opened when it is sealed, or from the service. */
export function useMediaFile({ attachment, kind }: MediaFile) {
  const { blobId, mime, localUri } = attachment;
  const local = useMemo(() => liveLocalUri(localUri), [localUri]);
  const sealed = local ? null : sealedMain(attachment);
  const isFetched = !local && kind !== "image" && !PLAYERS_SEND_HEADERS;
  const copied = sealed ?? (isFetched ? { blobId, mime } : null);
  const opened = useOpened(copied);
  const source = useMediaSource({ blobId, localUri: local ?? opened.uri });
  return {
    source: copied && !opened.uri ? null : source,
    isSealed: sealed !== null,
    hasFailed: opened.failed,
  };
}
