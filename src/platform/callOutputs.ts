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

/** Only a recorder can name devices. It records nothing, and there is one for all calls: the phone keeps each of them. */
let listener: InstanceType<typeof AudioModule.AudioRecorder> | undefined;

const bluetooth: Permission = {
  read: async () => ({ granted: await PermissionsAndroid.check(BLUETOOTH_CONNECT) }),
  request: async () => ({ granted: (await PermissionsAndroid.request(BLUETOOTH_CONNECT)) === "granted" }),
};

export const callOutputs: CallOutputs | null = {
  list: async () => (isApple ? ["earpiece", "speaker"] : AudioSession.getAudioOutputs()),
  select: (route) => AudioSession.selectAudioOutput(isApple ? APPLE_OUTPUTS[route] : route),

  bluetoothName() {
    listener ??= new AudioModule.AudioRecorder({});
    return listener.getAvailableInputs().find(({ type }) => type === "BluetoothSCO")?.name ?? null;
  },

  bluetooth: Platform.OS === "android" && Number(Platform.Version) >= ANDROID_12 ? bluetooth : null,

  restart: restartCallAudio,
};
