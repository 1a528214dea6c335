import { CameraView } from "expo-camera";

/** Some computers have none. Where the browser can't tell, it is left to the camera itself. */
export function hasCamera(): Promise<boolean> {
  return CameraView.isAvailableAsync().catch(() => true);
}
