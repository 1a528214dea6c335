/*
 * Films a short video with the phone's camera and hands the caller `record` and `stop` through
 * `ref`. The promise of `record` stays open while the camera films, and settles after `stop` or
 * when the time is up.
 */
import { Camera, CameraView } from "expo-camera";
import { useImperativeHandle, useRef } from "react";
import type { FilmingPermissions, VideoNoteCameraProps } from "./contracts";

export const canRecordVideo = () => true;

export const filmingPermissions: FilmingPermissions = [
  { read: Camera.getCameraPermissionsAsync, request: Camera.requestCameraPermissionsAsync },
  { read: Camera.getMicrophonePermissionsAsync, request: Camera.requestMicrophonePermissionsAsync },
];

/** On for as long as it is mounted. */
export function VideoNoteCamera({ ref, facing, onReady, onError, ...view }: VideoNoteCameraProps) {
  const camera = useRef<CameraView>(null);
  useImperativeHandle(
    ref,
    () => ({
      async record(maxSeconds) {
        // No camera mounted gives undefined here, and so null, just like a recording without a
        // result.
        const video = await camera.current?.recordAsync({ maxDuration: maxSeconds });
        if (!video) return null;
        // The type is told by the ending alone: "a.MOV" gives video/quicktime, any other name
        // video/mp4.
        return { uri: video.uri, mime: /\.mov$/i.test(video.uri) ? "video/quicktime" : "video/mp4" };
      },
      stop: () => camera.current?.stopRecording(),
    }),
    [],
  );
  return (
    <CameraView
      {...view}
      ref={camera}
      mode="video"
      videoQuality="480p"
      facing={facing}
      onCameraReady={() => onReady(true)}
      onMountError={({ message }) => onError(message)}
    />
  );
}
