import { useEffect, useRef, useState } from "react";
import { accountInUse } from "../foundation/accountInUse";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { pickCover } from "../media-edit/pickMedia";
import { dropTemp } from "../media-pipeline/staging";
import { uploadFile } from "../media-pipeline/transfer";
import { tell } from "../ui/ask";

export interface CoverChoice {
  /** Null without a cover, and until the picked picture is uploaded. */
  blobId: string | null;
  /** The picked picture on this phone. */
  localUri: string | null;
  isUploading: boolean;
  changeCover(): Promise<void>;
  remove(): void;
}

/** The cover to be. A picture goes to the service as soon as it is picked; the one picked last counts. */
export function useCoverChoice(
  blobId: string | null,
  onChoose: (blobId: string | null) => void,
): CoverChoice {
  const [saved] = useState(blobId);
  const [localUri, setLocalUri] = useState<string | null>(null);
  const choose = (nextBlobId: string | null, nextUri: string | null) => {
    onChoose(nextBlobId);
    setLocalUri(nextUri);
  };
  const [isUploading, setUploading] = useState(false);
  const lastPick = useRef(0);
  const pickedFiles = useRef<string[]>([]);
  // They are shown as long as the page is open.
  useEffect(() => () => pickedFiles.current.forEach(dropTemp), []);

  const explain = (error: unknown) => void tell(t("Could not use that picture"), errorMessage(error));

  const changeCover = async () => {
    const account = accountInUse();
    // An earlier picture may still be on its way, and stays the cover when no other is picked.
    const photo = await pickCover().catch(explain);
    if (!photo || !account.isCurrent()) return;
    const pick = ++lastPick.current;
    const isLast = () => pick === lastPick.current;
    pickedFiles.current.push(photo.uri);
    choose(null, photo.uri);
    setUploading(true);
    try {
      const { id } = await uploadFile({ ...photo, purpose: "cover" });
      if (isLast()) choose(id, photo.uri);
    } catch (error) {
      if (!isLast()) return;
      choose(saved, null);
      explain(error);
    } finally {
      if (isLast()) setUploading(false);
    }
  };
  return { blobId, localUri, isUploading, changeCover, remove: () => choose(null, null) };
}
