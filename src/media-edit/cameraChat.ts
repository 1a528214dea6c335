import { getPendingResultAsync, type ImagePickerAsset } from "expo-image-picker";
import { db } from "../db/connection";
import { forgetNotes, note, noted } from "../db/notes";

const KEY = "camera.chat";

/** For which chat the camera is open. Phones with little memory end the app behind it. */
export function cameraChat(): string | null {
  return noted(db, KEY);
}

export async function withCameraFor<Result>(conversationId: string, use: () => Promise<Result>) {
  note(db, KEY, conversationId);
  try {
    return await use();
  } finally {
    forgetCamera();
  }
}

/** What was taken when the app ended behind the camera: it is in no gallery. Once. */
export async function takenMeanwhile(): Promise<readonly ImagePickerAsset[]> {
  forgetCamera();
  const result = await getPendingResultAsync();
  return (result && "assets" in result && result.assets) || [];
}

function forgetCamera() {
  forgetNotes(db, KEY);
}
