import { getDocumentAsync } from "expo-document-picker";
import { adopt } from "../platform/pickedFile";
import { whenSheetsSettled } from "../ui/sheets";
import type { PickedFile } from "./importStickers";

/** Pictures and zip archives for `importStickers`. Nothing when the person changes their mind. */
export async function pickStickerFiles(): Promise<PickedFile[]> {
  await whenSheetsSettled();
  const { assets } = await getDocumentAsync({
    type: ["image/*", "application/zip"],
    multiple: true,
    copyToCacheDirectory: true,
    base64: false,
  });
  for (const asset of assets ?? []) adopt(asset);
  return assets ?? [];
}
