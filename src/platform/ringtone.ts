import { type AudioPlayer, createAudioPlayer } from "expo-audio";
import { Vibration } from "react-native";
import { setSoundMode } from "./soundMode";

/** In ms, off and on in turns. */
const RING_VIBRATION = [0, 600, 400, 600, 400, 600];

let player: AudioPlayer | null = null;
let isWanted = false;

/** What the person hears and feels who is called. */
export const ringtone = {
  async start() {
    isWanted = true;
    Vibration.vibrate(RING_VIBRATION, true);
    // Refused, it is heard as loud as other sounds.
    await setSoundMode({ allowsRecording: false }).catch(() => {});
    if (!isWanted) return;
    player ??= createAudioPlayer(require("../../assets/sounds/ringtone.wav"));
    player.loop = true;
    await player.seekTo(0);
    if (isWanted) player.play();
  },
  stop() {
    isWanted = false;
    player?.pause();
    Vibration.cancel();
  },
};
