import { useEffect, useMemo, useState } from "react";
import type { MediaRef } from "../db/contentMedia";
import { openedUri, type SealedBlob } from "../media-pipeline/sealedMedia";
import { keepOpening, type Opened } from "./keepOpening";

const NOTHING: Opened = { uri: null, failed: false };

/**
 * The plain copy of a sealed file, for a view that shows it. It is made if there is none yet; also of a file that was
 * never sealed, for players that cannot ask the service themselves. Another `look` makes it anew if it is gone.
 */
export function useOpened(blob: SealedBlob | MediaRef | null, look = 0): Opened {
  const blobId = blob?.blobId;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the same id is the same file, whatever record says so
  const known = useMemo(() => (blob ? openedUri(blob) : null), [blobId, look]);
  const [latest, setLatest] = useState<Opened & { blobId?: string; look?: number }>(NOTHING);

  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useEffect(() => {
    if (!blob || known) return;
    return keepOpening(blob, (opened) => setLatest({ ...opened, blobId, look }));
  }, [blobId, known, look]);

  if (known) return { uri: known, failed: false };
  return latest.blobId === blobId && latest.look === look ? latest : NOTHING;
}
