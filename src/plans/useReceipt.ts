import { useRef, useState } from "react";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { pickMomentPhoto } from "../media-edit/pickMedia";
import { uploadFile } from "../media-pipeline/transfer";
import { tell } from "../ui/ask";

/** Takes a photo of a receipt to the service, and hands on what it is called there. */
export function useReceipt(onUploaded: (blobId: string) => void) {
  const isBusy = useRef(false);
  const [localUri, setLocalUri] = useState<string | null>(null);
  const [isUploading, setUploading] = useState(false);

  const addReceipt = async (source: "camera" | "library") => {
    if (isBusy.current) return;
    isBusy.current = true;
    // From here on, or whoever saves while the photo is made ready loses it.
    setUploading(true);
    try {
      const photo = await pickMomentPhoto(source);
      if (!photo) return;
      const { uri, mime, width, height } = photo;
      setLocalUri(uri);
      const { id } = await uploadFile({ uri, mime, purpose: "receipt", width, height });
      onUploaded(id);
    } catch (error) {
      setLocalUri(null);
      void tell(t("Could not add the receipt"), errorMessage(error));
    } finally {
      isBusy.current = false;
      setUploading(false);
    }
  };
  return { localUri, isUploading, addReceipt, forget: () => setLocalUri(null) };
}
