/*
 * Plays a sound through expo-audio and turns the player's status reports into the state that
 * onChange gets. A flag bridges the gap between play and the first audible report, and lets pause
 * or release call off a start that still waits for the sound mode.
 */
import { createAudioPlayer } from "expo-audio";
import type { CreateSoundPlayer } from "./soundContracts";
import { setSoundMode } from "./soundMode";

export const createSoundPlayer: CreateSoundPlayer = (source, { intervalMs, onChange }) => {
  const player = createAudioPlayer(source, { updateInterval: intervalMs });
  /** Told to play, but not heard yet. */
  let isStarting = false;
  player.addListener("playbackStatusUpdate", ({ playing, currentTime, duration, didJustFinish, error }) => {
    if (didJustFinish) {
      player.pause();
      void player.seekTo(0);
    }
    if (playing || didJustFinish || error) isStarting = false;
    // At the end of a 12-second sound this tells isPlaying false, time 0 and length 12, whatever
    // position the player reports.
    onChange({
      isPlaying: !didJustFinish && (playing || isStarting),
      time: didJustFinish ? 0 : currentTime,
      length: duration,
    });
  });
  return {
    async play(speed) {
      isStarting = true;
      // Refused, it is heard as loud as other sounds.
      await setSoundMode({ allowsRecording: false }).catch(() => {});
      if (!isStarting) return; // paused or let go meanwhile
      player.setPlaybackRate(speed);
      player.play();
    },
    pause() {
      isStarting = false;
      player.pause();
    },
    seek: (seconds) => void player.seekTo(seconds),
    setSpeed: (speed) => player.setPlaybackRate(speed),
    release() {
      isStarting = false;
      player.release();
    },
  };
};
