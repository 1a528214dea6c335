/*
 * Shows a video track in LiveKit's native view, with the style flattened to one object because it
 * may come nested.
 */
import { VideoView } from "@livekit/react-native";
import { StyleSheet } from "react-native";
import type { CallVideoProps } from "./callVideoProps";

/** A picture of the call. */
export function CallVideo({ track, fit, mirror, zOrder, style }: CallVideoProps) {
  return (
    <VideoView
      videoTrack={track}
      objectFit={fit}
      mirror={mirror}
      zOrder={zOrder}
      style={StyleSheet.flatten(style) ?? undefined}
    />
  );
}
