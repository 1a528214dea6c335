import { useEffect, useRef, useState } from "react";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { pickMomentPhoto } from "../media-edit/pickMedia";
import { dropTemp } from "../media-pipeline/staging";
import { uploadFile } from "../media-pipeline/transfer";
import { tell } from "../ui/ask";

interface Photos {
  isBusy: boolean;
  /** The form shows them until it closes. An upload goes on after that. */
  isOpen: boolean;
  files: string[];
}

/** Takes a photo of a receipt to the service, and hands on what it is called there. */
export function useReceipt(onUploaded: (blobId: string) => void) {
  const photos = useRef<Photos>({ isBusy: false, isOpen: true, files: [] });
  const [localUri, setLocalUri] = useState<string | null>(null);
  const [isUploading, setUploading] = useState(false);
  useEffect(() => {
    const { current } = photos;
    current.isOpen = true;
    return () => {
      current.isOpen = false;
      dropUnused(current);
    };
  }, []);

  const addReceipt = async (source: "camera" | "library") => {
    const { current } = photos;
    if (current.isBusy) return;
    current.isBusy = true;
    // From here on, or whoever saves while the photo is made ready loses it.
    setUploading(true);
    try {
      const photo = await pickMomentPhoto(source);
      if (!photo) return;
      const { uri, mime, width, height } = photo;
      current.files.push(uri);
      setLocalUri(uri);
      const { id } = await uploadFile({ uri, mime, purpose: "receipt", width, height });
      onUploaded(id);
    } catch (error) {
      setLocalUri(null);
      void tell(t("Could not add the receipt"), errorMessage(error));
    } finally {
      current.isBusy = false;
      setUploading(false);
      dropUnused(current);
    }
  };
  return { localUri, isUploading, addReceipt, forget: () => setLocalUri(null) };
}

function dropUnused({ isBusy, isOpen, files }: Photos) {
  if (!isBusy && !isOpen) files.forEach(dropTemp);
}
