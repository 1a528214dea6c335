import { useEffect, useEffectEvent, useRef } from "react";
import { View } from "react-native";
import type { VideoProps } from "./contracts";

/** What they play must be here already. */
export const PLAYERS_SEND_HEADERS = false;

export function Video({
  source,
  isPlaying,
  hasControls = false,
  loops = false,
  covers = false,
  onReady,
  onPlaying,
  onTime,
  onEnd,
  onError,
  ...view
}: VideoProps) {
  const video = useRef<HTMLVideoElement>(null);
  const stayPaused = useEffectEvent(() => onPlaying?.(false));
  useEffect(() => {
    // Refused on a page that nobody has touched yet, and cut short when it goes away meanwhile.
    if (isPlaying) video.current?.play().catch(() => stayPaused());
    else video.current?.pause();
  }, [isPlaying]);

  // The browser's own event comes four times a second: a ring would jerk.
  const tellTime = useEffectEvent(() => {
    const player = video.current;
    if (!player || player.paused) return;
    onTime?.(player.currentTime, Number.isFinite(player.duration) ? player.duration : 0);
  });
  const isTimed = onTime !== undefined;
  useEffect(() => {
    if (!isTimed) return;
    const timer = setInterval(() => tellTime(), 100);
    return () => clearInterval(timer);
  }, [isTimed]);

  return (
    <View {...view}>
      {/* biome-ignore lint/a11y/useMediaCaption: people film without */}
      <video
        ref={video}
        src={source.uri}
        controls={hasControls}
        loop={loops}
        playsInline
        disablePictureInPicture
        disableRemotePlayback
        onLoadedMetadata={onReady}
        onPlay={() => onPlaying?.(true)}
        onPause={() => onPlaying?.(false)}
        onEnded={onEnd}
        onError={onError}
        style={{ height: "100%", objectFit: covers ? "cover" : "contain", width: "100%" }}
      />
    </View>
  );
}
