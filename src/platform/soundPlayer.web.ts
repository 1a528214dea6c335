import type { CreateSoundPlayer } from "./soundContracts";

/** The browser itself reports some four times a second. */
export const createSoundPlayer: CreateSoundPlayer = ({ uri }, { onChange }) => {
  const audio = new Audio(uri);
  const listening = new AbortController();
  const tell = () =>
    onChange({
      isPlaying: !audio.paused && !audio.ended,
      time: audio.ended ? 0 : audio.currentTime,
      length: Number.isFinite(audio.duration) ? audio.duration : 0,
    });
  for (const type of ["play", "pause", "timeupdate", "durationchange", "seeked"]) {
    audio.addEventListener(type, tell, { signal: listening.signal });
  }
  const rewind = () => {
    audio.currentTime = 0;
  };
  audio.addEventListener("ended", rewind, { signal: listening.signal });
  return {
    play(speed) {
      audio.playbackRate = speed;
      // Refused, cut short or not readable: without this it would count as playing.
      audio.play().catch(() => {
        audio.pause();
        tell();
      });
    },
    pause: () => audio.pause(),
    seek(seconds) {
      audio.currentTime = seconds;
    },
    setSpeed(speed) {
      audio.playbackRate = speed;
    },
    release() {
      listening.abort();
      audio.pause();
      audio.removeAttribute("src");
      audio.load(); // lets go of the file
    },
  };
};
