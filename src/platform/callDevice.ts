import { NativeModules } from "react-native";

/**
 * What is used of react-native-incall-manager. The rest of it steers the sound of calls, which the library for the media
 * room does already.
 */
interface CallDevice {
  startProximitySensor(): void;
  stopProximitySensor(): void;
  turnScreenOff(): void;
  turnScreenOn(): void;
  startRingback(sound: "_BUNDLE_"): void;
  stopRingback(): void;
  setMicrophoneMute(isMuted: boolean): void;
}

/** Made by the phone when it is first asked for, which few starts of the app need. */
export const callDevice = (): CallDevice => NativeModules.InCallManager;
