import { removeBackground } from "@six33/react-native-bg-removal";
import type { SubjectCutter } from "./fileContracts";
import { fileStore } from "./fileStore";
import { copyPng } from "./pictureScaler";

export const subjectCutter: SubjectCutter | null = {
  async cutOut(jpeg) {
    // Among the documents, which nobody clears, and with an address of one slash.
    const subject = (await removeBackground(jpeg)).replace(/^file:\/*/, "file:///");
    try {
      const sticker = await copyPng(subject);
      if (sticker.width > 1 || sticker.height > 1) return sticker;
      fileStore.delete(sticker.uri); // it has found nothing, and says so by a single pixel
      return null;
    } finally {
      fileStore.delete(subject);
    }
  },
};
