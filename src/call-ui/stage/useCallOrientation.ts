import { useEffect, useRef } from "react";
import { screenRotation } from "../../platform/screenRotation";

/** Pictures turn with the phone. When the last one goes off, faces stand upright again. */
export function useCallOrientation(hasVideo: boolean) {
  const wasVideo = useRef(false);
  useEffect(() => {
    if (hasVideo) screenRotation.free();
    else if (wasVideo.current) screenRotation.standUpright();
    wasVideo.current ||= hasVideo;
  }, [hasVideo]);
  useEffect(() => screenRotation.free, []);
}
