/*
 * Hands out expo-camera's own permission functions, so reading never asks the person, and only
 * `request` can.
 */
import { Camera } from "expo-camera";
import type { CallAccess } from "./contracts";

export const callAccess: CallAccess = {
  microphone: {
    read: Camera.getMicrophonePermissionsAsync,
    request: Camera.requestMicrophonePermissionsAsync,
  },
  camera: { read: Camera.getCameraPermissionsAsync, request: Camera.requestCameraPermissionsAsync },
};
