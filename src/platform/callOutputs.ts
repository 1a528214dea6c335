import { AudioSession } from "@livekit/react-native";
import { AudioModule } from "expo-audio";
// biome-ignore lint/correctness/useReactNativePlatformComponents: pages have a file of their own
import { PermissionsAndroid, Platform } from "react-native";
import { restartCallAudio } from "./callAudio";
import type { CallOutputs, Permission } from "./contracts";

const { BLUETOOTH_CONNECT } = PermissionsAndroid.PERMISSIONS;
/** From this level on, nearby devices have a permission of their own. */
const ANDROID_12 = 31;

const isApple = Platform.OS === "ios";
/** Everything that isn't the loudspeaker is left to the system there. */
const APPLE_OUTPUTS: Record<string, string> = { earpiece: "default", speaker: "force_speaker" };

const bluetooth: Permission = {
  read: async () => ({ granted: await PermissionsAndroid.check(BLUETOOTH_CONNECT) }),
  request: async () => ({ granted: (await PermissionsAndroid.request(BLUETOOTH_CONNECT)) === "granted" }),
};

export const callOutputs: CallOutputs | null = {
  list: async () => (isApple ? ["earpiece", "speaker"] : AudioSession.getAudioOutputs()),
  select: (route) => AudioSession.selectAudioOutput(isApple ? APPLE_OUTPUTS[route] : route),

  bluetoothName() {
    // Only a recorder can tell. It records nothing.
    const recorder = new AudioModule.AudioRecorder({});
    try {
      return recorder.getAvailableInputs().find(({ type }) => type === "BluetoothSCO")?.name ?? null;
    } finally {
      recorder.release();
    }
  },

  bluetooth: Platform.OS === "android" && Number(Platform.Version) >= ANDROID_12 ? bluetooth : null,

  restart: restartCallAudio,
};
