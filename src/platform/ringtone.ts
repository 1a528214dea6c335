import { type AudioPlayer, createAudioPlayer } from "expo-audio";
import { Vibration } from "react-native";
import { appState } from "./appState";
import { setSoundMode } from "./soundMode";

/** In ms, off and on in turns. */
const RING_VIBRATION = [0, 600, 400, 600, 400, 600];

let player: AudioPlayer | null = null;
let isWanted = false;

/** What the person hears and feels who is called. */
export const ringtone = {
  async start() {
    isWanted = true;
    if (appState.current() === "active") return ring();
    // Behind other apps the phone rings, as loud as its owner wants.
    const stop = appState.onChange((phase) => {
      if (phase !== "active") return;
      stop();
      if (isWanted) void ring();
    });
  },
  stop() {
    isWanted = false;
    player?.pause();
    Vibration.cancel();
  },
};

async function ring() {
  Vibration.vibrate(RING_VIBRATION, true);
  // Refused, it is heard as loud as other sounds.
  await setSoundMode({ allowsRecording: false }).catch(() => {});
  if (!isWanted) return;
  player ??= createAudioPlayer(require("../../assets/sounds/ringtone.wav"));
  player.loop = true;
  await player.seekTo(0);
  if (isWanted) player.play();
}
