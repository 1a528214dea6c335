import { useMemo } from "react";
import { mediaHeaders, mediaUrl } from "../media-pipeline/mediaAddress";

interface MediaPlace {
  blobId?: string | null;
  /** On this phone; it goes before the blob. */
  localUri?: string | null;
  /** The small picture that the service made of the blob. */
  thumb?: boolean;
}

/**
 * What an image view needs to show a picture. The same object for as long as it means the same: at each new one,
 * browsers fetch the picture again.
 */
export function useMediaSource({ blobId, localUri, thumb }: MediaPlace) {
  const uri = localUri || (blobId ? mediaUrl(blobId, { thumb }) : null);
  const { authorization } = localUri ? {} : mediaHeaders();
  return useMemo(
    () => uri && { uri, headers: authorization ? { authorization } : undefined },
    [uri, authorization],
  );
}
