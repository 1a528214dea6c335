import type { AppRun } from "../machine/AppRun";
import { permission } from "./permissions";

export const camera = (app: AppRun) => {
  const { known, request } = permission(app, "the camera");
  return { ExpoCamera: { getCameraPermissionsAsync: known, requestCameraPermissionsAsync: request } };
};
