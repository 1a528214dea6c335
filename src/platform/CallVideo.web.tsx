/*
 * Shows a video track in a muted video element that fills a styled view, mirrored by CSS if asked.
 */
import { useEffect, useRef } from "react";
import { View } from "react-native";
import type { CallVideoProps } from "./callVideoProps";

/** A picture of the call. */
export function CallVideo({ track, fit, mirror = false, style }: CallVideoProps) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    // The element is rendered in any case, so the ref is set before this effect runs.
    const element = video.current!;
    track.attach(element);
    return () => void track.detach(element);
  }, [track]);
  return (
    <View style={style}>
      <video
        ref={video}
        muted
        playsInline
        style={{
          width: "100%",
          height: "100%",
          objectFit: fit,
          transform: mirror ? "scaleX(-1)" : undefined,
        }}
      />
    </View>
  );
}
