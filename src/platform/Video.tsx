/*
 * Plays one video through an expo-video player and tells the caller's callbacks how it goes.
 * `isPlaying` is carried down to the player by an effect; status, play state, time and end come
 * back as player events. What is left of the props goes to the view first, so the settings below
 * it win.
 */
import { useEvent, useEventListener } from "expo";
import { useVideoPlayer, VideoView } from "expo-video";
import { useEffect, useEffectEvent } from "react";
import type { VideoProps } from "./contracts";

export const PLAYERS_SEND_HEADERS = true;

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
  const player = useVideoPlayer(source, (created) => {
    created.loop = loops;
    // In seconds: ten reports each second for a caller that gave `onTime`, and 0 sends none.
    created.timeUpdateEventInterval = onTime ? 0.1 : 0;
  });
  useEffect(() => {
    if (isPlaying) player.play();
    else player.pause();
  }, [player, isPlaying]);

  const { status } = useEvent(player, "statusChange", { status: player.status });
  // Reads the newest callbacks without being a dependency: a parent that passes a new `onReady`
  // with each render doesn't hear "ready" again.
  const tellStatus = useEffectEvent(() => {
    if (status === "readyToPlay") onReady?.();
    if (status === "error") onError?.();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change is told once
  useEffect(() => tellStatus(), [status]);
  useEventListener(player, "playingChange", (change) => {
    // It also stands still while the network is slow, which nobody wished.
    if (change.isPlaying || player.status !== "loading") onPlaying?.(change.isPlaying);
  });
  useEventListener(player, "timeUpdate", ({ currentTime }) => onTime?.(currentTime, player.duration));
  useEventListener(player, "playToEnd", () => onEnd?.());

  return (
    <VideoView
      {...view}
      player={player}
      contentFit={covers ? "cover" : "contain"}
      // Only this kind can be cut to a shape.
      surfaceType={covers ? "textureView" : "surfaceView"}
      nativeControls={hasControls}
      fullscreenOptions={{ enable: hasControls }}
      allowsPictureInPicture={false}
      allowsVideoFrameAnalysis={hasControls}
    />
  );
}
