/*
 * Opens the system's document picker and turns its assets into PickedFile values, with fallbacks
 * for what the picker leaves out.
 */
import { getDocumentAsync } from "expo-document-picker";
import { mimeFromName } from "../media-pipeline/fileNames";
import { fileStore } from "../platform/fileStore";
import { adopt } from "../platform/pickedFile";
import { whenSheetsSettled } from "../ui/sheets";
import { showCopying } from "./showCopying";

/** A file of any kind, as the person chose it. */
export interface PickedFile {
  uri: string;
  name: string;
  mime: string;
  /** In bytes. */
  size: number;
}

/** Nothing when the person changes their mind. */
export async function pickDocuments(): Promise<PickedFile[]> {
  await whenSheetsSettled();
  const picking = getDocumentAsync({
    type: "*/*",
    multiple: true,
    copyToCacheDirectory: true,
    base64: false,
  });
  // The assets are null after a cancel, which becomes an empty list below.
  const { assets } = await showCopying(picking);
  return (assets ?? []).map((asset) => {
    adopt(asset);
    const { uri, name, mimeType, size } = asset;
    // An empty name or type counts as missing, but a size of 0 is kept: only null or undefined
    // makes the file store look it up.
    return {
      uri,
      name: name || "file",
      mime: mimeType || mimeFromName(name),
      size: size ?? fileStore.size(uri) ?? 0,
    };
  });
}
