import { useMemo, useState } from "react";
import type { StoredAttachment } from "../db/contentMedia";
import { sealedMain } from "../media-pipeline/sealedMedia";
import { fileExists, liveLocalUri } from "../media-pipeline/staging";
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
  const [look, setLook] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a look finds what has gone meanwhile
  const local = useMemo(() => liveLocalUri(localUri), [localUri, look]);
  const sealed = local ? null : sealedMain(attachment);
  const isFetched = !local && kind !== "image" && !PLAYERS_SEND_HEADERS;
  const copied = sealed ?? (isFetched ? { blobId, mime } : null);
  const opened = useOpened(copied, look);
  const here = local ?? opened.uri;
  const source = useMediaSource({ blobId, localUri: here });
  return {
    source: copied && !opened.uri ? null : source,
    isSealed: sealed !== null,
    hasFailed: opened.failed,
    /** Whether its copy on this phone was cleared away since. Then it is fetched once more. */
    lookAgain() {
      const isGone = here !== null && !fileExists(here);
      if (isGone) setLook(look + 1);
      return isGone;
    },
  };
}
