import { Asset } from "expo-asset";

let sound: HTMLAudioElement | null = null;

/** What the caller hears while it rings. */
export const ringback = {
  start() {
    sound ??= new Audio(Asset.fromModule(require("../../assets/sounds/ringback.wav")).uri);
    sound.loop = true;
    sound.currentTime = 0;
    sound.play().catch(() => {}); // the page tells that it rings, too
  },
  stop: () => sound?.pause(),
};
