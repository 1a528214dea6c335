import { eq } from "drizzle-orm";
import { getPendingResultAsync, type ImagePickerAsset } from "expo-image-picker";
import { db } from "../db/connection";
import { kv } from "../db/schema/queues";

const KEY = "camera.chat";

/** For which chat the camera is open. Phones with little memory end the app behind it. */
export function cameraChat(): string | null {
  return db.select({ value: kv.value }).from(kv).where(eq(kv.key, KEY)).get()?.value ?? null;
}

export async function withCameraFor<Result>(conversationId: string, use: () => Promise<Result>) {
  db.insert(kv)
    .values({ key: KEY, value: conversationId })
    .onConflictDoUpdate({ target: kv.key, set: { value: conversationId } })
    .run();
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
  db.delete(kv).where(eq(kv.key, KEY)).run();
}
