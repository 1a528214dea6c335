import { Asset } from "expo-asset";

/** A sound of the app that goes on until it is stopped. It loads when it first plays. */
export function loopedSound(file: () => number) {
  let sound: HTMLAudioElement | null = null;
  return {
    start() {
      sound ??= new Audio(Asset.fromModule(file()).uri);
      sound.loop = true;
      sound.currentTime = 0;
      // Browsers refuse it until the person has done something on the page, which shows what it stands for.
      sound.play().catch(() => {});
    },
    stop: () => sound?.pause(),
  };
}
