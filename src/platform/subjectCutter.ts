import { removeBackground } from "@six33/react-native-bg-removal";
import { applicationId } from "expo-application";
import type { SubjectCutter } from "./fileContracts";
import { fileStore } from "./fileStore";
import { copyPng } from "./pictureScaler";

export const subjectCutter: SubjectCutter | null = {
  /** What finds subjects comes with Google's services, once it was asked for: until then it finds none. */
  async prepare() {
    fileStore.delete(await findSubject(`android.resource://${applicationId}/drawable/splashscreen_logo`));
  },

  async cutOut(jpeg) {
    const subject = await findSubject(jpeg);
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

/** Answers a file among the documents, which nobody else clears. */
async function findSubject(picture: string): Promise<string> {
  return (await removeBackground(picture)).replace(/^file:\/*/, "file:///"); // it has but one slash
}
